/*
 * Sends typed lines through a whole trial chat and checks what the stored message holds
 * afterwards. The typed text has to stay as it was, and a recognised command adds its expansion as
 * the last part.
 */
import { messageText } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { madeCatalog } from "../chat/made-catalog.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";

/**
 * "review" is both a skill and a command, and the skill wins. "gone" yields null and "broken"
 * rejects; either way the message stays as typed.
 */
const catalog = madeCatalog({
  skills: [
    { name: "review", instructions: async (args) => `<env> review(${args})` },
    { name: "hidden", userInvocable: false },
    { name: "gone", instructions: async () => null },
  ],
  commands: [
    { name: "review" },
    { name: "team:deploy" },
    { name: "broken", text: () => Promise.reject(new Error("Gone")) },
  ],
});

test.each([
  ["/review it", '<skill name="review">\n‹env> review(it)\n</skill>'],
  [" /team:deploy a\nb", '<command name="team:deploy">\ncommand team:deploy(a\nb)\n</command>'],
  ["/hidden", null],
  ["/gone", null],
  ["/broken", null],
  ["/unknown", null],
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
  // A last part of another kind counts as no expansion, which the table writes as null.
  const isExpansion = last?.type === "context" && /^<(skill|command) name/.test(last.text);
  expect(isExpansion ? last.text : null).toBe(expansion);
});
