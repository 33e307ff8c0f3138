/*
 * Asks for a GitHub personal access token and connects the account with it. The form passes the
 * typed text through the schema; a valid value goes to the `github.connectToken` call, and the
 * login it returns is handed to `gitHubConnected` before the dialog is asked to close. Errors of
 * the field or of the whole form appear under the one input.
 */
import { useState } from "react";
import { z } from "zod";
import { gitHubConnected } from "../client/github-queries.ts";
import { openExternal } from "../client/open-external.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useValidatedForm } from "../client/use-validated-form.ts";
import { Field } from "./field.tsx";
import { FormDialog } from "./form-dialog.tsx";
import { TextButton } from "./text-button.tsx";
import { TextInput } from "./text-input.tsx";

/**
 * The scopes in this address match those named in the dialog's description; change both together.
 */
const newTokenPage =
  "https://github.com/settings/tokens/new?scopes=codespace,repo&description=Velmora";
/**
 * Trims before measuring, so pasted spaces or line breaks don't count: nine characters and two
 * spaces still fail.
 */
const tokenSchema = z.object({ token: z.string().trim().min(10, "Paste the whole token.") });

interface GitHubTokenDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function GitHubTokenDialog({ open, onOpenChange }: GitHubTokenDialogProps) {
  const [token, setToken] = useState("");
  // The steps run in order, so a rejected call reaches neither `gitHubConnected` nor the close
  // request.
  const { errors, pending, onSubmit } = useValidatedForm(tokenSchema, {}, async (valid) => {
    const { login } = await rpcClient.call("github.connectToken", valid);
    gitHubConnected(login);
    onOpenChange(false);
  });
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Connect with a token"
      description={
        <>
          A classic personal access token with the <code className="font-mono">codespace</code> and{" "}
          <code className="font-mono">repo</code> scopes. Fine-grained tokens may not work for
          terminal access.{" "}
          <TextButton onClick={() => openExternal(newTokenPage)}>Create one on GitHub</TextButton>
        </>
      }
      submitLabel="Connect"
      pending={pending}
      onSubmit={onSubmit({ token })}
    >
      <Field label="Personal access token" error={errors.token ?? errors.form}>
        <TextInput
          type="password"
          autoFocus
          autoComplete="off"
          spellCheck={false}
          placeholder="ghp_…"
          value={token}
          onChange={(event) => setToken(event.target.value)}
          className="font-mono"
        />
      </Field>
    </FormDialog>
  );
}
