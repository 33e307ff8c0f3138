/*
 * Builds excerpts from made-up conversations and passes each through the ReportChat schema, so a
 * result that a report couldn't hold fails here too. The cases go from a chat that fits whole,
 * over one cut down to its budget and one with too many messages, to calls that started
 * sub-agents. Budgets are chosen so that the choice tips at a known message, which ties the
 * expected numbers to the caps and shares in the code under test.
 */
import type { Message, Part } from "@velmora/protocol/messages";
import { ReportChat } from "@velmora/protocol/report-chat";
import { expect, test } from "vitest";
import { call, madeMessage, result } from "../../sessions/made-message.ts";
import { buildChatExcerpt, type ChatFacts } from "./chat-excerpt.ts";

const session: ChatFacts["session"] = {
  ...{ id: "s", mode: "code", workspaceId: null, permissionMode: null, title: "Ada’s shop" },
  ...{ projectId: null, model: null, effort: null, connectorsOff: [], research: false },
  ...{ coop: false, status: "idle", pinnedAt: null, createdAt: 1, updatedAt: 2 },
};

/**
 * Later spreads win, so `more` can replace any default, such as the budget or the reader of
 * sub-agents. The only private word is \"ada\".
 */
async function excerpt(messages: readonly Message[], more: Partial<ChatFacts> = {}) {
  const chat = await buildChatExcerpt({
    ...{ session, provider: undefined, workspace: undefined, todos: [], usage: undefined },
    ...{ messages, child: async () => undefined, words: { home: "", words: ["ada"] }, ...more },
  });
  return ReportChat.parse(chat);
}

/**
 * One byte per character, so the text's length is also its size in the budget.
 */
const texts = (count: number, chars: number) =>
  Array.from({ length: count }, () => madeMessage("user", "x".repeat(chars)));

test("a short conversation goes in whole, but for what is private", async () => {
  const parts = [
    { type: "thinking" as const, text: "Hm", redacted: true },
    { type: "document" as const, mime: "text/plain", blob: "b", name: "/srv/ada.txt" },
    { type: "context" as const, text: " " },
    call("c", "Bash", { command: "export TOKEN=abcdefg" }),
    result("c", "x".repeat(50_000), true),
  ];
  const failure = { code: "busy", message: "ada has to wait" };
  const { messages, coverage, ...rest } = await excerpt([
    ...texts(9, 50_000),
    madeMessage("assistant", parts, { error: failure }),
  ]);
  expect(rest.session.title).toBe("<private>’s shop");
  // `shortened` stays 0 although texts were cut: it counts messages made with the short caps, not
  // cuts within the full ones.
  expect(coverage).toEqual({ total: 10, included: 10, omitted: [], shortened: 0 });
  // The full cap for text is 40,000: 70 % of it, 28,000, from the start and 12,000 from the end,
  // which leaves out 10,000 of 50,000.
  const text = `${"x".repeat(28_000)}\n… [10,000 characters left out] …\n${"x".repeat(12_000)}`;
  expect(messages[0]?.parts).toEqual([{ type: "text", text, cut: 10_000 }]);
  expect(messages[9]).toMatchObject({ index: 9, error: "busy: <private> has to wait" });
  // The blank context note is gone, the path is down to its file name, and the result lost 50,000
  // - 16,000 = 34,000 characters.
  expect(messages[9]?.parts).toEqual([
    { type: "thinking", text: "Hm", redacted: true },
    { type: "document", mime: "text/plain", name: "<private>.txt" },
    {
      type: "tool_call",
      id: "c",
      name: "Bash",
      input: '{\n "command": "export TOKEN=<redacted>"\n}',
    },
    { type: "tool_result", callId: "c", text: expect.any(String), cut: 34_000, isError: true },
  ]);
});

test("of a long one stay its beginning, its latest summary and its end", async () => {
  // Some 540,000 bytes against a budget of 100,000, so messages have to be chosen.
  const messages = texts(60, 9000);
  messages[20] = madeMessage("user", "Summary", { kind: "compaction_summary" });
  const { coverage, messages: kept } = await excerpt(messages, { budgetBytes: 100_000 });
  const indexes = kept.map(({ index }) => index);
  expect(indexes.slice(0, 4)).toEqual([0, 1, 2, 20]);
  // Where the run at the end starts depends on the size of the JSON around the texts, so it is
  // read from the result. What is checked is that the run has no gaps up to message 59.
  const first = indexes[4] ?? 0;
  expect(indexes.slice(4)).toEqual(Array.from({ length: 60 - first }, (_, at) => first + at));
  expect(coverage).toMatchObject({
    included: kept.length,
    omitted: [
      { from: 3, to: 19 },
      { from: 21, to: first - 1 },
    ],
  });
  // Those nearest to the end are whole, as long as there is much room.
  expect(kept.at(-1)?.parts[0]).not.toHaveProperty("cut");
  // The first of the run was the last to be chosen, when less than 30 % of the budget was left, so
  // its 9000 characters were cut to the short cap of 8000.
  expect(kept[4]?.parts[0]).toHaveProperty("cut");
  // The budget counts the messages one by one; the extra 1000 is for the commas and brackets
  // between them.
  expect(Buffer.byteLength(JSON.stringify(kept))).toBeLessThan(101_000);
});

test("never has more messages than a report may", async () => {
  const { coverage } = await excerpt(texts(4100, 1));
  // Three places go to the beginning and 3997 to the end, which reaches from 4099 back to 103.
  expect(coverage).toMatchObject({ included: 4000, omitted: [{ from: 3, to: 102 }] });
});

test("sub-agents tell how they ended, the newest first, as long as there is room", async () => {
  const started = ["old", "gone", "big", "new"].map((id) =>
    madeMessage("assistant", [{ ...call(id, "Task"), childSessionId: id } as Part]),
  );
  const thought = { type: "thinking" as const, text: "Hm" };
  const child = async (id: string) => {
    if (id === "gone") throw new Error("Gone");
    const messages = Array.from({ length: 8 }, () =>
      madeMessage("assistant", [thought, id === "big" ? "x".repeat(4000) : "Found"]),
    );
    return { title: id, mode: "code" as const, status: "idle" as const, messages };
  };
  // A sixth of the budget, 22,000 bytes, is for sub-agents.
  const { messages } = await excerpt(started, { child, budgetBytes: 132_000 });
  const children = messages.map(({ parts: [part] }) =>
    part?.type === "tool_call" ? part.child : undefined,
  );
  // \"big\" needs over 24,000 bytes for its six messages and is passed over, which doesn't stop
  // the older ones. \"gone\" can't be read, and \"old\" still fits.
  expect(children.map((one) => one?.title)).toEqual(["old", undefined, undefined, "new"]);
  // Of 8 messages the last 6 are told, so the first has index 2.
  expect(children[3]).toMatchObject({
    messageCount: 8,
    messages: [{ index: 2 }, {}, {}, {}, {}, {}],
  });
  // The thought is missing, as the caps for sub-agents give thinking no room.
  expect(children[3]?.messages[0]?.parts).toEqual([{ type: "text", text: "Found" }]);
});
