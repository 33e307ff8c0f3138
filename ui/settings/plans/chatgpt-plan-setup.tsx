/*
 * Takes the person from signing in with ChatGPT to having the plan added as a provider. The polled
 * or cached status decides what is shown, while useOwnSignIn starts and cancels the sign-in and
 * useAddPlan gets the same status for the adding. The main button changes its job along the way:
 * it begins the sign-in, opens the page for a code, or tries a failed add again.
 */
import type { ProviderConfig } from "@velmora/protocol/settings";
import { openExternal } from "../../client/open-external.ts";
import { openSignInPage } from "../../client/open-sign-in-page.ts";
import { useChatGptStatus } from "../../client/plan-queries.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { Button } from "../../kit/button.tsx";
import { DeviceCode, Waiting } from "./device-code.tsx";
import { PlanStep } from "./plan-step.tsx";
import { useAddPlan } from "./use-add-plan.ts";
import { useOwnSignIn } from "./use-own-sign-in.ts";

/**
 * Shared with the Claude and Copilot steps, so a change here reaches them too.
 */
export interface PlanSetupProps {
  onBack: () => void;
  onAdded: (provider: ProviderConfig) => void;
}

export function ChatGptPlanSetup({ onBack, onAdded }: PlanSetupProps) {
  const { data: status } = useChatGptStatus();
  const signedIn = status?.signedIn ?? false;
  const signingIn = status?.signingIn ?? false;
  // Read just while a sign-in runs, so a code left in the status afterwards isn't offered any
  // more.
  const device = signingIn ? status?.device : undefined;
  const adding = useAddPlan("chatgpt", status, onAdded);
  const signIn = useOwnSignIn({
    queryKey: queryKeys.chatgpt,
    start: () => rpcClient.call("chatgpt.signIn", {}),
    // With a code, the person opens the page, on whichever device they like.
    onStarted: ({ url, userCode }) => !userCode && openSignInPage(url),
    cancel: () => rpcClient.call("chatgpt.cancel", {}),
    isDone: signedIn,
  });

  // Once signed in, the button shows loading as long as adding has no error, and after an error
  // its click repeats the add without a new sign-in. An error from adding comes first; those of
  // the sign-in are hidden when signedIn is true.
  return (
    <PlanStep
      intro="Use the models in your ChatGPT plan, signed in the way OpenAI’s Codex does. Your plan’s own limits apply instead of per-token billing."
      fineprint="Unofficial: it isn’t a documented API, so it can change or stop working. Everyone who can use this provider uses your plan."
      error={adding.error ?? (signedIn ? null : (signIn.error ?? status?.error))}
      onBack={onBack}
      primary={
        device ? (
          <Button variant="primary" onClick={() => openExternal(device.url)}>
            Open OpenAI
          </Button>
        ) : (
          <Button
            variant="primary"
            loading={signIn.isStarting || (signedIn && !adding.error)}
            disabled={signingIn}
            onClick={signedIn ? adding.add : signIn.begin}
          >
            Sign in with ChatGPT
          </Button>
        )
      }
    >
      {device && (
        <DeviceCode code={device.userCode} page={device.url}>
          <p className="text-sm text-muted">
            The code expires in 15 minutes. If OpenAI asks, enable device code login in your ChatGPT
            security settings or ask your workspace admin.
          </p>
        </DeviceCode>
      )}
      {signingIn && (
        <Waiting>
          {device
            ? "Waiting for you to approve the code on OpenAI…"
            : "Finish signing in in your browser…"}
        </Waiting>
      )}
      {signedIn && !adding.error && <p>{signedInText(status?.email)}</p>}
    </PlanStep>
  );
}

/**
 * CopilotSetup uses it too. An undefined or empty name is left out: "sam" gives "Signed in as sam.
 * Adding it…", undefined gives "Signed in. Adding it…".
 */
export const signedInText = (who: string | undefined) =>
  `Signed in${who ? ` as ${who}` : ""}. Adding it…`;
