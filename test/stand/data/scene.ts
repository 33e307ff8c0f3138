import type { ModelRequest } from "@velmora/testkit/model-server/model-request";
import { quietSideRequests, type Rule, type Step } from "@velmora/testkit/model-server/script";

/** A message of a person, and what the model does at each of its requests until the turn ends. */
export interface Scene {
  readonly ask: string;
  readonly replies: readonly (readonly Step[])[];
}

/** The scripted model plays the scenes by what people ask, and has a short answer for all else. */
export function sceneRules(scenes: readonly Scene[]): Rule[] {
  return [
    ...quietSideRequests,
    { match: { kind: "chat" }, reply: (request) => nextReply(scenes, request) },
    { reply: [{ text: "Done." }] },
  ];
}

const otherwise: readonly Step[] = [
  {
    text: "I’m the stand’s scripted model, so I know few answers. Ask one of the questions from the conversations in the sidebar, word for word, and I’ll play it again.",
    pieces: 12,
  },
];

/** By the newest message that belongs to a scene, and how often the model answered since. */
function nextReply(scenes: readonly Scene[], { body }: ModelRequest): readonly Step[] {
  const messages = Array.isArray(body.messages) ? body.messages.map(asText) : [];
  for (const [index, { role, text }] of [...messages.entries()].reverse()) {
    const scene = role === "user" && scenes.find(({ ask }) => text.includes(inJson(ask)));
    if (!scene) continue;
    const answers = messages.slice(index).filter((later) => later.role === "assistant");
    return scene.replies[answers.length] ?? otherwise;
  }
  return otherwise;
}

const inJson = (text: string) => JSON.stringify(text).slice(1, -1);

const asText = (message: unknown) => ({
  role: (message as { readonly role?: string }).role,
  text: JSON.stringify(message),
});
