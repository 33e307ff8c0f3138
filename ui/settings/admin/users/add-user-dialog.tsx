/*
 * Creates an account and then shows its temporary password, in two dialogs that follow each other.
 * The form's values go through the schema to users.create, and the answer is kept in added, whose
 * presence switches from the form to the password. The users list is marked stale at the same
 * time, so the new row can appear behind the dialog.
 */
import { Username, type UserSummary } from "@velmora/protocol/accounts";
import { useState } from "react";
import { z } from "zod";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useValidatedForm } from "../../../client/use-validated-form.ts";
import { Button } from "../../../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../../kit/dialog.tsx";
import { Field } from "../../../kit/field.tsx";
import { FormDialog } from "../../../kit/form-dialog.tsx";
import { Select } from "../../../kit/select.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { ROLE_OPTIONS, type Role } from "./role-options.ts";
import { TemporaryPasswordNote } from "./temporary-password-note.tsx";

/**
 * The name is trimmed before its length is measured: three spaces become an empty text and fail
 * with "Enter their name.", and spaces at the ends don't count towards the 80.
 */
const ADD_USER_SCHEMA = z.object({
  username: Username,
  name: z.string().trim().min(1, "Enter their name.").max(80),
  role: z.enum(["admin", "user"]),
});

interface AddUserDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function AddUserDialog({ open, onOpenChange }: AddUserDialogProps) {
  const [username, setUsername] = useState("");
  const [name, setName] = useState("");
  // An admin account has to be chosen deliberately, as the form starts with the lesser role.
  const [role, setRole] = useState<Role>("user");
  // The password is kept in this state alone, so it is gone once the component is unmounted or
  // gets a new key. Nothing here clears it on closing; UsersSection passes the key.
  const [added, setAdded] = useState<{ user: UserSummary; temporaryPassword: string }>();
  // The map ties the error code "exists" to the username field, where the admin can correct it.
  const { errors, pending, onSubmit } = useValidatedForm(
    ADD_USER_SCHEMA,
    { exists: "username" },
    async (values) => {
      // A refusal throws here, so added stays unset, the form stays open with what was typed, and
      // the list isn't asked again.
      setAdded(await rpcClient.call("users.create", values));
      void queryClient.invalidateQueries({ queryKey: queryKeys.users });
    },
  );

  // Needs the same open and onOpenChange as the form, so the caller sees one dialog that stays
  // open across the switch.
  if (added)
    return (
      <DialogRoot open={open} onOpenChange={onOpenChange}>
        <Dialog title={`${added.user.name} can sign in now`} width={440}>
          <TemporaryPasswordNote user={added.user} password={added.temporaryPassword} />
          <DialogFooter>
            <DialogClose render={<Button variant="primary">Done</Button>} />
          </DialogFooter>
        </Dialog>
      </DialogRoot>
    );
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Add user"
      submitLabel="Add user"
      pending={pending}
      onSubmit={onSubmit({ username, name, role })}
      error={errors.form}
    >
      <Field label="Full name" error={errors.name}>
        <TextInput autoFocus value={name} onChange={(event) => setName(event.target.value)} />
      </Field>
      <Field label="Username" description="What they sign in with." error={errors.username}>
        <TextInput
          autoCapitalize="none"
          spellCheck={false}
          autoComplete="off"
          value={username}
          onChange={(event) => setUsername(event.target.value)}
        />
      </Field>
      <Field label="Role" error={errors.role}>
        <Select<Role> variant="field" options={ROLE_OPTIONS} value={role} onValueChange={setRole} />
      </Field>
    </FormDialog>
  );
}
