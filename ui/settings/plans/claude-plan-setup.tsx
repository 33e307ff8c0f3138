/*
 * Leads through installing Claude Code and signing in to it, with one status query as the source
 * for each stage. A click on install also records the wish to sign in, and an effect begins the
 * sign-in when a later status says the download is done. The sign-in is then approved in the
 * browser or finished with a pasted code. The button for the current stage is handed to children,
 * so the caller decides where it goes.
 */
import type { ClaudeCodeStatus } from "@velmora/protocol/models";
import { type ReactNode, useEffect, useEffectEvent, useState } from "react";
import { openExternal } from "../../client/open-external.ts";
import { useClaudeCodeStatus } from "../../client/plan-queries.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { claudeAccountText } from "./claude-account-text.ts";
import { ClaudeCodeEntry } from "./claude-code-entry.tsx";
import { Waiting } from "./device-code.tsx";
import { useOwnSignIn } from "./use-own-sign-in.ts";

interface ClaudePlanSetupProps {
  /** Places the button that leads on, which isn't there at every moment. */
  children: (primary: ReactNode) => ReactNode;
}

/**
 * Puts a status that a call returned straight into the cache, so the view moves on without waiting
 * for another read.
 */
const keep = (status: ClaudeCodeStatus) => queryClient.setQueryData(queryKeys.claudeCode, status);

/** Signs the person in to their Claude plan, and first gets the program that this needs. */
export function ClaudePlanSetup({ children }: ClaudePlanSetupProps) {
  const { data: status } = useClaudeCodeStatus();
  const { installed = false, signedIn = false, installing, signingIn } = status ?? {};
  // Compared with undefined because null and 0 both stand for a running download: null has no
  // known progress, 0 has just begun.
  const isInstalling = installing !== undefined;
  // Set by a click on install here, so a program that was installed already, or from elsewhere,
  // doesn't set off a sign-in by itself.
  const [wantsSignIn, setWantsSignIn] = useState(false);
  const [choseCode, setChoseCode] = useState(false);
  const [code, setCode] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  const { error: stepError, run } = useActionError();
  const signIn = useOwnSignIn({
    queryKey: queryKeys.claudeCode,
    start: () => rpcClient.call("claudeCode.signIn", {}),
    onStarted: keep,
    cancel: () => rpcClient.call("claudeCode.cancel", {}),
    isDone: signedIn,
  });
  // The code field needs a running sign-in, and then either the person's choice or a status with
  // perPerson set. The choice isn't reset, so a later sign-in in this same mounted view goes to
  // the code field as well.
  const entersCode = signingIn !== undefined && (choseCode || Boolean(status?.perPerson));

  const begunByDownload = useEffectEvent(() => {
    // After a click on install, a status with installing at 0.4 stops here; the one with installed
    // true and installing gone passes. A sign-in that is running or complete stops it too.
    if (!wantsSignIn || !installed || isInstalling || signingIn || signedIn) return;
    // Cleared before the sign-in begins, so the next change of status doesn't begin a second one.
    setWantsSignIn(false);
    void signIn.begin();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the download ends with a status that says so
  useEffect(() => begunByDownload(), [status, wantsSignIn]);

  const install = async () => {
    setIsBusy(true);
    // Set before the call, so a status that arrives while the call is still running already finds
    // it.
    setWantsSignIn(true);
    const worked = await run(async () => keep(await rpcClient.call("claudeCode.install", {})));
    // Without this, a failed install would leave the wish standing, and a later status with the
    // program installed would start a sign-in unasked.
    if (!worked) setWantsSignIn(false);
    setIsBusy(false);
  };
  const submit = () =>
    run(async () => {
      await rpcClient.call("claudeCode.submitCode", { code });
      // Reached after the code was accepted for submission; when the call fails, the text stays in
      // the field to be corrected.
      setCode("");
      await queryClient.invalidateQueries({ queryKey: queryKeys.claudeCode });
    });

  const primary = () => {
    // There is nothing to press once signed in, or while the approval is awaited in the browser,
    // so the caller gets null.
    if (signedIn || (signingIn && !entersCode)) return null;
    if (entersCode)
      return (
        <Button variant="primary" disabled={!code.trim()} onClick={submit}>
          Continue
        </Button>
      );
    // Loading also covers a status that hasn't arrived: installed defaults to false then, and the
    // button would otherwise offer an install that may not be needed.
    return (
      <Button
        variant="primary"
        loading={!status || isBusy || signIn.isStarting || isInstalling}
        onClick={installed ? signIn.begin : install}
      >
        {installed ? "Sign in with Claude" : "Install and sign in"}
      </Button>
    );
  };

  const account = status && claudeAccountText(status);
  const error = stepError ?? signIn.error ?? (signedIn ? null : status?.error);
  return (
    <>
      <div aria-live="polite" className="flex flex-col items-start gap-3 empty:hidden">
        {isInstalling && <Download fraction={installing} />}
        {signingIn && !entersCode && (
          <>
            <Waiting>Waiting for you to approve the sign-in in your browser…</Waiting>
            {signingIn.url && (
              <TextButton
                onClick={() => {
                  // Switches to the code field as well as opening the page, since a browser on
                  // another device can't report back here and ends with a code to paste.
                  setChoseCode(true);
                  if (signingIn.url) openExternal(signingIn.url);
                }}
              >
                The browser didn’t open, or it is on another device
              </TextButton>
            )}
          </>
        )}
        {entersCode && (
          <ClaudeCodeEntry page={signingIn.url} code={code} onChange={setCode} onSubmit={submit} />
        )}
        {signedIn && <p>{account ? `Signed in (${account}).` : "Signed in."}</p>}
      </div>
      {error && (
        <p role="alert" className="text-sm text-danger-text">
          {error}
        </p>
      )}
      {children(primary())}
    </>
  );
}

/**
 * The fraction runs from 0 to 1, so 0.426 is shown as 43%. With null, both the percentage and the
 * bar are left out.
 */
function Download({ fraction }: { fraction: number | null }) {
  return (
    <div className="w-full">
      <Waiting>
        {`Downloading Claude Code${fraction === null ? "" : ` (${Math.round(fraction * 100)}%)`}…`}
      </Waiting>
      {fraction !== null && <ProgressBar aria-label="Download" value={fraction} className="mt-2" />}
    </div>
  );
}
