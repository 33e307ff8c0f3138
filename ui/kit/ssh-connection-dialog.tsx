/*
 * A form that keeps its fields as plain texts and turns them into a checked input only when the
 * person tests or saves. Both actions take the same path: validate, lend the host, then call the
 * server over RPC. A test leaves its outcome under the fields; a save refreshes the SSH queries,
 * closes the dialog and hands the stored connection to `onSaved`. `running` names the action under
 * way and keeps the other one from starting meanwhile.
 */
import type { SshConnectionView, SshTestResult } from "@velmora/protocol/ssh";
import { CircleCheck, CircleX } from "lucide-react";
import { useState } from "react";
import { describeError } from "../client/describe-error.ts";
import { lendSshHost } from "../client/lend-ssh-host.ts";
import { desktopBridge } from "../client/platform.ts";
import { queryClient } from "../client/query-client.ts";
import { queryKeys } from "../client/query-keys.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useConfiguredSshHosts } from "../client/use-configured-ssh-hosts.ts";
import type { FormErrors } from "../client/use-validated-form.ts";
import { validateSshConnection } from "../client/validate-ssh-connection.ts";
import { Button } from "./button.tsx";
import { Field } from "./field.tsx";
import { FormDialog } from "./form-dialog.tsx";
import { Icon } from "./icon.tsx";
import { SuggestingInput } from "./suggesting-input.tsx";
import { TextInput } from "./text-input.tsx";

export interface SshConnectionDialogProps {
  open: boolean;
  /**
   * Also called with false by a successful save, just before `onSaved`.
   */
  onOpenChange: (open: boolean) => void;
  /** The one to edit; without it a new one is added. */
  connection?: SshConnectionView;
  /**
   * Gets what the server returned for the save, not the texts that were typed.
   */
  onSaved?: (connection: SshConnectionView) => void;
}

/**
 * Hosts, paths and names must reach validation as they were typed, so the browser's spelling
 * marks, capitals and completion are turned off.
 */
const asTyped = { spellCheck: false, autoCapitalize: "off", autoComplete: "off" };

/** Adds or edits a machine that is reached over SSH. Give it a new `key` for each opening. */
export function SshConnectionDialog({
  open,
  onOpenChange,
  connection,
  onSaved,
}: SshConnectionDialogProps) {
  // Read from `connection` on the first render only; a later change of the prop doesn't reach the
  // fields, which is why each opening needs its own `key`. Each value is text, the port too: 2222
  // becomes "2222" and a missing one becomes "".
  const [texts, setTexts] = useState(() => ({
    name: connection?.name ?? "",
    host: connection?.host ?? "",
    port: connection?.port?.toString() ?? "",
    keyPath: connection?.keyPath ?? "",
    folder: connection?.folder ?? "",
  }));
  // Messages by field name, with `form` for a failure that belongs to no single field.
  const [errors, setErrors] = useState<FormErrors>({});
  // One value for both actions: "test" blocks submitting, and "save" disables the test button.
  const [running, setRunning] = useState<"test" | "save" | null>(null);
  // Outcome of the last test, or null when there is none for the present texts.
  const [result, setResult] = useState<SshTestResult | null>(null);
  const hosts = useConfiguredSshHosts(open);

  const change = (patch: Partial<typeof texts>) => {
    setTexts({ ...texts, ...patch });
    // A result speaks for the texts that were tested, so any edit takes it away.
    setResult(null);
  };
  // Spread last on its input, so these props win over those written before it. The name must be a
  // key of `texts`, which ties each input to its own entry.
  const field = (name: keyof typeof texts) => ({
    ...asTyped,
    value: texts[name],
    // Asks only for `target.value`, so one handler serves the plain and the suggesting input.
    onChange: (event: { target: { value: string } }) => change({ [name]: event.target.value }),
  });
  /** What to send; a server that reaches hosts through this computer may reach this one from now on. */
  const checkedInput = () => {
    // `setErrors` replaces the whole set, so messages from an earlier attempt, a failed save's
    // `form` among them, go away once their cause is gone.
    const { errors: found, input } = validateSshConnection(texts);
    setErrors(found);
    // Without a valid input the falsy value is passed on, and the callers stop there. The `id` is
    // added only when editing; a new connection is sent without one.
    return input && { ...input, ...(connection && { id: connection.id }) };
  };

  const test = async () => {
    const input = checkedInput();
    // Cleared before the validity check, so a test that is refused for bad fields doesn't leave an
    // older outcome standing.
    setResult(null);
    if (!input) return;
    setRunning("test");
    try {
      // Lending is awaited before the call, as the server may need this computer to reach the
      // host. If it fails, the call isn't made.
      await lendSshHost(input.host);
      setResult(await rpcClient.call("ssh.test", input));
    } catch (failure) {
      // A thrown failure takes the shape of a failed test, so the same line under the fields shows
      // both.
      setResult({ ok: false, message: describeError(failure).message });
    }
    // Reached after success and failure alike, since the catch swallows the error; otherwise the
    // dialog would stay busy.
    setRunning(null);
  };

  const save = async () => {
    const input = checkedInput();
    if (!input) return;
    setRunning("save");
    try {
      await lendSshHost(input.host);
      const saved = await rpcClient.call("ssh.save", input);
      // Awaited before closing, so that views in use which read SSH queries have refetched by the
      // time the dialog goes.
      await queryClient.invalidateQueries({ queryKey: queryKeys.ssh });
      onOpenChange(false);
      onSaved?.(saved);
    } catch (failure) {
      // The awaited steps come before `onOpenChange(false)`, so when one of them fails the dialog
      // stays open with the typed texts and this message.
      setErrors({ form: describeError(failure).message });
    }
    setRunning(null);
  };

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={connection ? "Edit SSH connection" : "Add SSH connection"}
      description="Connect to a remote machine to work in its folders. Velmora uses your ssh setup: ~/.ssh/config, your keys and agent."
      width={480}
      submitLabel={connection ? "Save" : "Add SSH connection"}
      pending={running === "save"}
      canSubmit={running !== "test"}
      onSubmit={save}
      error={errors.form}
      leading={
        <Button
          variant="ghost"
          loading={running === "test"}
          disabled={running === "save"}
          onClick={test}
        >
          Test connection
        </Button>
      }
    >
      <Field
        label="Name"
        description="A friendly name for this SSH connection."
        error={errors.name}
      >
        <TextInput autoFocus placeholder="Work laptop" {...field("name")} />
      </Field>
      <Field
        label="SSH host"
        description="Like ada@build.example.com, or a host from ~/.ssh/config."
        error={errors.host}
      >
        <SuggestingInput
          suggestions={hosts}
          placeholder="user@hostname"
          className="font-mono"
          {...field("host")}
        />
      </Field>
      <Field
        label="SSH port"
        description="Leave empty to use the default (22) or your SSH configuration."
        error={errors.port}
      >
        <TextInput inputMode="numeric" placeholder="22" {...field("port")} />
      </Field>
      <Field
        label="SSH key (optional)"
        description="Path to a private key. Leave empty to use your SSH configuration or agent."
        error={errors.keyPath}
      >
        <div className="flex gap-2">
          <TextInput placeholder="~/.ssh/id_ed25519" className="flex-1" {...field("keyPath")} />
          {desktopBridge && (
            <Button
              onClick={async () => {
                // Without the desktop bridge there is no button. A pick that yields no path leaves
                // the typed one alone.
                const keyPath = await desktopBridge?.files.pickKey();
                if (keyPath) change({ keyPath });
              }}
            >
              Browse…
            </Button>
          )}
        </div>
      </Field>
      <Field
        label="Starting folder (optional)"
        description="Where new sessions start on this host. Start with ~/ for its home folder."
        error={errors.folder}
      >
        <TextInput placeholder="~/projects" {...field("folder")} />
      </Field>
      {result && (
        <p
          role="status"
          className={`flex items-start gap-2 ${result.ok ? "text-success-text" : "text-danger-text"}`}
        >
          <Icon icon={result.ok ? CircleCheck : CircleX} className="mt-0.5" />
          <span className="min-w-0 wrap-anywhere">{result.message}</span>
        </p>
      )}
    </FormDialog>
  );
}
