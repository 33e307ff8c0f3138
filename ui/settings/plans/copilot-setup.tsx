/*
 * Signs the person in to GitHub Copilot with a device code and adds the plan as a provider. The
 * status query supplies the code and the account, useOwnSignIn starts and cancels the sign-in, and
 * useAddPlan gets the status for the adding. The main button begins the sign-in, then opens
 * GitHub's page while there is a code, and after a failed add it repeats that.
 */
import { SERVICES } from "@velmora/protocol/build";
import { openExternal } from "../../client/open-external.ts";
import { useCopilotStatus } from "../../client/plan-queries.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { Button } from "../../kit/button.tsx";
import { type PlanSetupProps, signedInText } from "./chatgpt-plan-setup.tsx";
import { DeviceCode, Waiting } from "./device-code.tsx";
import { PlanStep } from "./plan-step.tsx";
import { useAddPlan } from "./use-add-plan.ts";
import { useOwnSignIn } from "./use-own-sign-in.ts";

export function CopilotSetup({ onBack, onAdded }: PlanSetupProps) {
  const { data: status } = useCopilotStatus();
  const signedIn = status?.signedIn ?? false;
  // Tied to a running sign-in, so a code that is left in the status afterwards isn't shown.
  const code = status?.signingIn ? status.userCode : undefined;
  // Falls back to GitHub's own device page until the status names one. The button and the code box
  // both use this value, so they lead to the same place.
  const page = status?.verificationUri ?? `${SERVICES.gitHub.site}/login/device`;
  const adding = useAddPlan("copilot", status, onAdded);
  // No onStarted is given, so the page isn't opened from here by itself: the person first sees the
  // code and then opens GitHub with the button.
  const signIn = useOwnSignIn({
    queryKey: queryKeys.copilot,
    start: () => rpcClient.call("copilot.signIn", {}),
    cancel: () => rpcClient.call("copilot.cancel", {}),
    isDone: signedIn,
  });

  return (
    <PlanStep
      intro="Use the models in your GitHub Copilot plan, signed in with your GitHub account. Your plan’s own limits apply instead of per-token billing."
      fineprint="Unofficial: Copilot’s API is documented for GitHub’s own editors, so it can change or stop working. Everyone who can use this provider uses your plan."
      error={adding.error ?? (signedIn ? null : (signIn.error ?? status?.error))}
      onBack={onBack}
      primary={
        code ? (
          <Button variant="primary" onClick={() => openExternal(page)}>
            Open GitHub
          </Button>
        ) : (
          <Button
            variant="primary"
            loading={signIn.isStarting || (signedIn && !adding.error)}
            onClick={signedIn ? adding.add : signIn.begin}
          >
            Sign in with GitHub
          </Button>
        )
      }
    >
      {code && (
        <DeviceCode code={code} page={page}>
          <Waiting>Waiting for you to enter the code on GitHub…</Waiting>
        </DeviceCode>
      )}
      {signedIn && !adding.error && <p>{signedInText(status?.login)}</p>}
    </PlanStep>
  );
}
