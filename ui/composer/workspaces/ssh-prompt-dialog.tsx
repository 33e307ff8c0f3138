/*
 * Shows one question that an SSH connection asks and sends the answer back as `ssh.answer`.
 * SshPromptDialog picks the form by the prompt's kind and owns the pending flag and the call; the
 * two forms only gather an answer and pass it up. Closing a form sends an answer too, one without
 * consent or password. Once the call has ended, onDone tells the owner to drop the prompt.
 */
import type { SshAnswer, SshPrompt } from "@velmora/protocol/ssh";
import { Fingerprint } from "lucide-react";
import { useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { Checkbox } from "../../kit/checkbox.tsx";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { Icon } from "../../kit/icon.tsx";
import { TextInput } from "../../kit/text-input.tsx";

/**
 * The forms build an answer without an id; SshPromptDialog adds that of its prompt when it sends.
 */
type Answer = Omit<SshAnswer, "id">;

export interface SshPromptDialogProps {
  prompt: SshPrompt;
  /** It is answered, or can't be any more. */
  onDone: () => void;
}

export function SshPromptDialog({ prompt, onDone }: SshPromptDialogProps) {
  const [pending, setPending] = useState(false);
  const answer = async (given: Answer) => {
    // Nothing sets this back to false: the owner is expected to take the dialog away in onDone.
    setPending(true);
    // A failed call ends in a toast instead of a throw, so onDone still runs and the prompt
    // doesn't stay on screen.
    await rpcClient.call("ssh.answer", { id: prompt.id, ...given }).catch(toastError);
    onDone();
  };
  return prompt.kind === "hostkey" ? (
    <HostKeyDialog prompt={prompt} pending={pending} onAnswer={answer} />
  ) : (
    <PasswordDialog prompt={prompt} pending={pending} onAnswer={answer} />
  );
}

interface QuestionProps<Kind extends SshPrompt["kind"]> {
  /**
   * Narrows the union to one kind, so that a form can read fields such as fingerprint without
   * checking the kind again.
   */
  prompt: Extract<SshPrompt, { kind: Kind }>;
  pending: boolean;
  onAnswer: (answer: Answer) => void;
}

function HostKeyDialog({ prompt, pending, onAnswer }: QuestionProps<"hostkey">) {
  const { connection, host, keyType, fingerprint } = prompt;
  return (
    <FormDialog
      open
      onOpenChange={() => onAnswer({ accept: false })}
      title={`Trust ${connection}?`}
      description={`Velmora can't tell that ${host} is the machine you mean. Check its fingerprint if you can before you trust it.`}
      submitLabel="Trust and connect"
      pending={pending}
      onSubmit={() => onAnswer({ accept: true })}
    >
      <p className="flex items-center gap-2">
        <Icon icon={Fingerprint} className="text-muted" />
        {keyType} key fingerprint
      </p>
      <p
        data-selectable=""
        className="rounded-md bg-code-background px-3 py-2 font-mono text-sm wrap-anywhere"
      >
        {fingerprint}
      </p>
      <p className="text-muted text-sm">
        Trusting it records the key in your ~/.ssh/known_hosts, and the connection goes on.
      </p>
    </FormDialog>
  );
}

function PasswordDialog({ prompt, pending, onAnswer }: QuestionProps<"password">) {
  const { connection, host, prompt: question, retry, canSave } = prompt;
  // Submitting is blocked while this is empty. Closing the dialog sends an empty object, so the
  // other side can tell it from a password.
  const [password, setPassword] = useState("");
  // Off until the person ticks the box. It is joined with canSave on submit, so the answer never
  // asks for saving where the prompt doesn't allow it.
  const [save, setSave] = useState(false);
  return (
    <FormDialog
      open
      onOpenChange={() => onAnswer({})}
      title={`Sign in to ${connection}`}
      description={retry ? "That was refused. Try again." : question}
      submitLabel="Connect"
      canSubmit={password !== ""}
      pending={pending}
      onSubmit={() => onAnswer({ password, save: save && canSave })}
    >
      <Field label={/passphrase/i.test(question) ? "Passphrase" : "Password"}>
        <TextInput
          autoFocus
          type="password"
          autoComplete="off"
          placeholder={host}
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
      </Field>
      {canSave && (
        // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox within it is one
        <label className="flex items-center gap-2">
          <Checkbox checked={save} onCheckedChange={setSave} />
          Save password
        </label>
      )}
    </FormDialog>
  );
}
