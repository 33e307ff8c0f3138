/*
 * Runs endsAsking against a single made reply and a decision service with a fixed answer, to show
 * when the probability counts and when the closing question mark does.
 */
import { SettingsSchema } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { newMessage } from "../../sessions/new-message.ts";
import { scriptedToolServices } from "../scripted-tool-services.ts";
import { endsAsking } from "./ends-asking.ts";

// The columns are the reply's text, the service's probability, whether helpers are on, and the
// expected result. A probability of 0.5 is just enough and 0.4 is not, even with a question mark.
// With helpers off the 0.4 is ignored and the mark decides; a null answer does the same, so "it?)"
// fails because of its bracket. Empty text is false even at probability 1.
test.each<[string, number | null, boolean, boolean]>([
  ["Shall I **go on?**", null, true, true],
  ["It is done (isn't it?)", null, true, false],
  ["Tell me which one you want.", 0.5, true, true],
  ["What could go wrong?", 0.4, true, false],
  ["What could go wrong?", 0.4, false, true],
  ["", 1, true, false],
])(
  "%j, with a probability of %s from helpers that are on: %s",
  async (text, probability, helpers, asks) => {
    const parts = [{ type: "text" as const, text }];
    const reply = {
      ...newMessage("s", { role: "assistant", parts }),
      parentId: null,
      createdAt: 0,
    };
    const decisions = {
      service: {
        ...scriptedToolServices.decisions.service,
        ready: () => true,
        ask: async () =>
          probability === null
            ? null
            : { answers: [{ type: "yesno" as const, name: "asks", probability }], ms: 1 },
      },
      uses: () => ({ ...SettingsSchema.parse({}).decisions, helpers }),
    };
    const repo = { branch: async () => ({ messages: [reply], siblings: {} }) };
    const { signal } = new AbortController();
    expect(await endsAsking("s", repo, decisions, signal)).toBe(asks);
  },
);
