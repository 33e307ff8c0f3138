import type { ModelRequest } from "@velmora/testkit/model-server/model-request";
import type { Rule, Step } from "@velmora/testkit/model-server/script";
import { quietSideRequests } from "@velmora/testkit/model-server/script";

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
    text: "I’m the scripted model of the stand, so I only know a few answers. Ask one of the questions that you find in the sidebar’s conversations, and I’ll play it again.",
    pieces: 12,
  },
];

function nextReply(scenes: readonly Scene[], { body }: ModelRequest): readonly Step[] {
  const messages = Array.isArray(body.messages) ? body.messages : [];
  const texts = messages.map((message) => JSON.stringify(message));
  const isPerson = (text: string) => text.startsWith('{"role":"user"');
  const asks = scenes.map((scene) => ({ scene, text: JSON.stringify(scene.ask).slice(1, -1) }));
  for (let index = texts.length - 1; index >= 0; index--) {
    const text = texts[index] ?? "";
    const asked = isPerson(text) && asks.find((each) => text.includes(each.text));
    if (!asked) continue;
    const done = texts.slice(index).filter((later) => later.startsWith('{"role":"assistant"'));
    return asked.scene.replies[done.length] ?? otherwise;
  }
  return otherwise;
}
