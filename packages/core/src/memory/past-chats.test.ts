/*
 * Checks how one conversation searches and reads the others of the same person, by calling its
 * ChatSearch and ChatRead tools and picking the telling parts out of their text. The tests cover
 * which chats are visible, how matches are ranked and which messages a page holds.
 */
import { expect, test } from "vitest";
import { ftsQuery } from "./chat-search.ts";
import { scriptedMemory } from "./scripted-memory.ts";

/**
 * Keeps the order of the results, which the ranking test relies on. Null gives an empty list.
 */
const sessionsIn = (text: string | null) =>
  [...(text ?? "").matchAll(/^- session: (\S+)/gm)].map(([, id]) => id);

test("a conversation finds and reads the person's other ones, and no temporary or side chats", async () => {
  const { chat } = scriptedMemory();
  const title = "Lighthouse";
  const asking = await chat({ title });
  const other = await chat({ title });
  const side = await chat({ parentSessionId: asking.id, overrides: { sideChat: true }, title });
  // The asking chat stands among the hidden ones too: it neither finds nor reads itself.
  const hidden = [
    asking,
    side,
    await chat({ parentSessionId: other.id, title }),
    await chat({ temporary: "private", title }),
    await chat({ userId: "ben", title }),
  ];
  // All chats get the same words and title, so one that is missing from the results was held back
  // and not merely unmatched.
  for (const { say } of [other, ...hidden]) await say("We saw the lighthouse");
  const query = { query: "lighthouse" };
  expect(sessionsIn(await asking.use("ChatSearch", query))).toEqual([other.id]);
  expect(sessionsIn(await side.use("ChatSearch", query))).toEqual([other.id]);
  for (const { id } of hidden) {
    expect(await asking.use("ChatRead", { session_id: id })).toBe(
      `There is no past chat "${id}" you can read. Use a session id from ChatSearch.`,
    );
  }
});

test("words in titles count more than words in messages", async () => {
  const { chat } = scriptedMemory();
  const asking = await chat();
  const talk = await chat({ title: "Talk" });
  await talk.say("sails, masts and sails");
  // The words are in this chat's title alone, while "Talk" has them three times in a message, and
  // still this one must come first. "sail" and "mast" also have to match as beginnings of words,
  // in either case.
  const named = await chat({ title: "Segel: SAILS and masts" });
  await named.say("Hello");
  expect(sessionsIn(await asking.use("ChatSearch", { query: "sail mast" }))).toEqual([
    named.id,
    talk.id,
  ]);
  expect(await asking.use("ChatSearch", { query: "what is the" })).toMatch(/^No past chats match/);
  // "the", "OR" and the single letter are dropped, and "Mast" and "mast*" fall together into one
  // quoted prefix term.
  expect(ftsQuery('the "Mast" OR x mast*')).toBe('"mast"*');
});

test("a past conversation is read a few messages at a time", async () => {
  const { chat } = scriptedMemory();
  const asking = await chat();
  const past = await chat({ title: "Past" });
  const ids: string[] = [];
  for (let count = 1; count <= 10; count++) ids.push((await past.say(`Text ${count}`)).id);
  const read = async (place: object) => {
    const text = await asking.use("ChatRead", { session_id: past.id, ...place });
    // Collects message numbers and the "later" note in order of appearance, so one list shows both
    // the page and what remains after it.
    return [...(text ?? "").matchAll(/^Text (\d+)$|\[(\d+ later)/gm)].map(([, a, b]) => a ?? b);
  };
  expect(await read({})).toEqual(["1", "2", "3", "4", "5", "6", "4 later"]);
  expect(await read({ after: 2 })).toEqual(["1", "2", "8 later"]);
  // `ids[6]` is "Text 7". By default two messages before it and three after make a page of six.
  // With `before: 5` the earlier ones and the message itself fill the six, which leaves 8 to 10 as
  // "3 later".
  expect(await read({ around: ids[6] })).toEqual(["5", "6", "7", "8", "9", "10"]);
  expect(await read({ around: ids[6], before: 5 })).toEqual([
    "2",
    "3",
    "4",
    "5",
    "6",
    "7",
    "3 later",
  ]);
  expect(await asking.use("ChatRead", { session_id: past.id, around: "gone" })).toContain(
    "The message asked for is not on this chat's current branch",
  );
});
