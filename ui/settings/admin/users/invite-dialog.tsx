/*
 * Creates an invite code for a chosen role and shows it with directions for the person invited.
 * There are three views: the form, the new code, and an explanation for an app that runs its own
 * backend, where codes are of no use. The code from invites.create is kept in state, and its
 * arrival is what turns the form into the code view. InviteCodesSection gives the dialog its key
 * and so decides when it starts over.
 */
import { useState } from "react";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { useDesktopConnection } from "../../../client/use-desktop-connection.ts";
import { Button } from "../../../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../../kit/dialog.tsx";
import { Field } from "../../../kit/field.tsx";
import { FormDialog } from "../../../kit/form-dialog.tsx";
import { Select } from "../../../kit/select.tsx";
import { CopyField } from "./copy-field.tsx";
import { ROLE_OPTIONS, type Role } from "./role-options.ts";

interface InviteDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Where the invited person signs up: the desktop app's server, or the one that this page is from. */
const inviteServerAddress = (serverUrl: string | null | undefined) =>
  (serverUrl || location.origin + location.pathname).replace(/\/+$/, "");

export function InviteDialog({ open, onOpenChange }: InviteDialogProps) {
  // Its mode decides whether codes can be made at all, and its serverUrl is the address to pass
  // on. If that is null, undefined or empty, inviteServerAddress takes the page's own origin and
  // path, and it cuts slashes off the end: a page at /app/ gives the origin followed by /app.
  const { data: connection } = useDesktopConnection();
  const [role, setRole] = useState<Role>("user");
  // Undefined means that no code was created yet, and both views of the second dialog are told
  // apart by it.
  const [code, setCode] = useState<string>();
  const [pending, setPending] = useState(false);
  const { error, run } = useActionError();

  const create = async () => {
    // Set before the call, so that the form shows as pending for as long as the server takes.
    setPending(true);
    await run(async () => {
      // If the call fails, code stays undefined: the form remains, with the chosen role and the
      // error from run.
      setCode((await rpcClient.call("invites.create", { role })).code);
      // Not awaited, so the code shows without waiting for the list behind it.
      void queryClient.invalidateQueries({ queryKey: queryKeys.invites });
    });
    // Reached after a failure as well, as long as run doesn't reject; otherwise the form would
    // stay pending.
    setPending(false);
  };

  // A code outranks the mode: once there is one it is shown, even if the connection turns local.
  // While the connection is still unknown, the form is shown.
  if (connection?.mode === "local" || code !== undefined)
    return (
      <DialogRoot open={open} onOpenChange={onOpenChange}>
        <Dialog title="Invite code" width={440}>
          {code === undefined ? (
            <p className="text-secondary">
              Invite codes need a Velmora server. This app runs its own backend, which nobody else
              can reach. Connect the app to a server to invite people, or add them with Add user to
              share this computer.
            </p>
          ) : (
            <div className="flex flex-col gap-3">
              <p className="text-secondary">
                Give this code to the person you invite. On the sign-in screen of{" "}
                <span className="font-mono text-sm wrap-anywhere">
                  {inviteServerAddress(connection?.serverUrl)}
                </span>{" "}
                they choose I have a code and create one {role} account. It works once, for 7 days,
                and is shown only now.
              </p>
              <CopyField label="Invite code" text={code} copyLabel="Copy code" />
            </div>
          )}
          <DialogFooter>
            <DialogClose
              render={<Button variant="primary">{code === undefined ? "Close" : "Done"}</Button>}
            />
          </DialogFooter>
        </Dialog>
      </DialogRoot>
    );
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Invite code"
      submitLabel="Create code"
      pending={pending}
      onSubmit={create}
      error={error}
    >
      <Field label="Role" description="The account the code creates gets this role.">
        <Select<Role> variant="field" options={ROLE_OPTIONS} value={role} onValueChange={setRole} />
      </Field>
    </FormDialog>
  );
}
