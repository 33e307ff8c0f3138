import { messageText } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import type { ExtensionCatalog } from "../ports.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";

const catalog: ExtensionCatalog = {
  skills: [],
  agents: [],
  expand: async (name, args) => {
    if (name === "broken") throw new Error("Gone");
    return name.endsWith("review") ? { tag: "skill", text: `<env> ${name}(${args})` } : null;
  },
};

test.each([
  ["/review", '<skill name="review">\n‹env> review()\n</skill>'],
  [" /team:review a\nb", '<skill name="team:review">\n‹env> team:review(a\nb)\n</skill>'],
  ["/unknown", null],
  ["/broken", null],
  ["/ review", null],
  ["Please /review", null],
  ["/re.view", null],
])("%j is sent with what it stands for", async (text, expansion) => {
  const { repo, sessionId, say, idle } = await trialChat(() => says("Done"), {
    extensions: async () => catalog,
  });
  await say(text);
  await idle();
  const [{ parts } = { parts: [] }] = (await repo.branch(sessionId)).messages;
  expect(messageText(parts)).toBe(text);
  const last = parts.at(-1);
  expect(last?.type === "context" && last.text.startsWith("<skill") ? last.text : null).toBe(
    expansion,
  );
});
