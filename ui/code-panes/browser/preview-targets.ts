/*
 * Pairs the Preview tool's calls with their results to collect what was opened.
 */
import type { Message } from "@velmora/protocol/messages";
import { type PreviewTarget, previewTarget } from "@velmora/protocol/preview";

/** What the agent's Preview tool has opened so far, under the ids of its calls. */
export function collectPreviewTargets(messages: readonly Message[]): Map<string, PreviewTarget> {
  // Filled as calls are met, so a call must come before its result; a result without one is
  // skipped, as is a failed one.
  const inputs = new Map<string, unknown>();
  const targets = new Map<string, PreviewTarget>();
  for (const part of messages.flatMap(({ parts }) => parts)) {
    if (part.type === "tool_call" && part.name === "Preview") inputs.set(part.id, part.input);
    if (part.type !== "tool_result" || part.isError || !inputs.has(part.callId)) continue;
    const text = part.content.flatMap((piece) => (piece.type === "text" ? [piece.text] : []));
    const target = previewTarget(inputs.get(part.callId), text.join(""));
    if (target) targets.set(part.callId, target);
  }
  return targets;
}
