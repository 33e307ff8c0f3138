/*
 * Offers a personal access token or, when settings hold a client id, a GitHub sign-in. Starting
 * the sign-in goes through `useGitHubSignIn`; once that reports a running attempt, the choices
 * give way to the code to enter on GitHub, until the attempt ends or is cancelled. The token path
 * opens a dialog beside the choices.
 */
import type { ReactNode } from "react";
import { useAccount } from "../client/account-queries.ts";
import { copyText } from "../client/copy-text.ts";
import { openExternal } from "../client/open-external.ts";
import { useSettings } from "../client/settings-queries.ts";
import { useDialogState } from "../client/use-dialog-state.ts";
import { type GitHubSignIn, useGitHubSignIn } from "../client/use-github-sign-in.ts";
import { Button } from "./button.tsx";
import { GitHubTokenDialog } from "./github-token-dialog.tsx";
import { Spinner } from "./spinner.tsx";

/** The ways to connect the person's GitHub account. */
export function GitHubConnection({ title = "Not connected" }: { title?: ReactNode }) {
  const { settings } = useSettings();
  const isAdmin = useAccount().account?.role === "admin";
  // Its `key` goes to the token dialog, so a changed key mounts a new dialog and drops what was
  // typed into the old one.
  const token = useDialogState();
  const signIn = useGitHubSignIn();
  // Also false while settings are undefined, so the token button is there from the start and the
  // sign-in button joins it later.
  const hasApp = Boolean(settings?.cloud.github.clientId);

  // Stands after the hooks, which must run in the same order on every render.
  if (signIn.running) return <DeviceCode signIn={signIn.running} onCancel={signIn.cancel} />;
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2.5">
      <div className="min-w-56 flex-1">
        <p className="font-name">{title}</p>
        <p className="text-sm text-muted">
          {hasApp
            ? "Sign in with GitHub, or connect with a personal access token."
            : `Connect with a personal access token. Signing in with GitHub needs an OAuth app${isAdmin ? ": add its client id below." : ", which an admin adds in Settings."}`}
        </p>
        {signIn.error && (
          <p role="alert" className="mt-1 text-sm text-danger-text">
            {signIn.error}
          </p>
        )}
      </div>
      <Button onClick={token.show}>Use a token…</Button>
      {hasApp && (
        <Button variant="primary" loading={signIn.starting} onClick={signIn.start}>
          Sign in with GitHub
        </Button>
      )}
      <GitHubTokenDialog key={token.key} open={token.open} onOpenChange={token.onOpenChange} />
    </div>
  );
}

function DeviceCode({ signIn, onCancel }: { signIn: GitHubSignIn; onCancel: () => void }) {
  // The copy is started but not awaited, so GitHub opens within the same click whatever becomes of
  // the clipboard. The code stays on screen and selectable for copying by hand.
  const openGitHub = () => {
    void copyText(signIn.userCode);
    openExternal(signIn.verificationUri);
  };
  return (
    <div className="flex flex-col items-start gap-3">
      <p>Enter this code on GitHub to connect your account:</p>
      <output
        aria-label="Your code"
        className="font-mono text-[1.375rem] leading-8 font-medium tracking-[0.18em] select-text"
      >
        {signIn.userCode}
      </output>
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" onClick={openGitHub}>
          Copy code and open GitHub
        </Button>
        <Button onClick={onCancel}>Cancel</Button>
      </div>
      <p className="flex items-center gap-2 text-sm text-muted">
        <Spinner /> Waiting for you to approve on GitHub…
      </p>
    </div>
  );
}
