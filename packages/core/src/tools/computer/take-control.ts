/*
 * Gets control in up to two requests, with the person's decision between them. Their answer is
 * relayed before the second request, so the computer can take it into account. Null means that
 * control was granted, and a string says why it wasn't.
 */
import { askComputer, type ComputerCall, type ComputerToolDeps } from "./computer.ts";
import { cardComputer, relayAnswer } from "./relay-answer.ts";

/** Takes the person's mouse and keyboard. Answers why that failed, or null. */
export async function takeControl(
  deps: ComputerToolDeps,
  { sessionId, callId, signal }: ComputerCall,
  reason: string,
): Promise<string | null> {
  const first = await requestControl(deps, sessionId);
  // Only a refusal whose text is exactly "ask" leads to the person. A grant (null) or another
  // refusal ends here without a card.
  if (first !== "ask") return first;

  const { apps } = await askComputer(deps, sessionId, "access.state");
  const answer = await deps.approve(
    sessionId,
    {
      callId,
      toolName: "FullControl",
      input: { reason, apps, ...(await cardComputer(deps, sessionId)) },
      reason: "The assistant wants to take over the mouse and keyboard.",
      suggestedRule: "",
    },
    signal,
  );
  if (answer.behavior === "deny") {
    return answer.message
      ? `The person kept control and said: ${answer.message}`
      : "The person kept control of their computer. Go on without it, or ask them.";
  }
  if (answer.computer) {
    const { always } = answer.computer;
    await relayAnswer(deps, sessionId, "control.allow", { always });
  }
  return requestControl(deps, sessionId);
}

async function requestControl(deps: ComputerToolDeps, sessionId: string): Promise<string | null> {
  const { granted, reason } = await askComputer(deps, sessionId, "control.request");
  // An empty reason gets the fallback too, so a refusal can't come back as an empty string.
  return granted ? null : reason || "The computer refused.";
}
