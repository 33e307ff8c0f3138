/*
 * Checks the pure helpers behind side chats: how one is recognised, which tools it gets, and how
 * the main conversation is cut to size and put before the question. The last test covers the
 * thinning of old screenshots in a history. Messages are built in memory, and several asserts also
 * check that the input stays untouched.
 */
import type { Message, Part } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { keepRecentScreenshots } from "../context/recent-images.ts";
import { personSays } from "../turn/scripted-turn.ts";
import {
  isSideChat,
  mainTranscript,
  sideChatNote,
  sideChatTitle,
  sideChatTools,
  withSideChatNote,
} from "./side-chat.ts";

const said = (text: string, more: Partial<Message> = {}): Message => ({
  ...personSays("session", text),
  createdAt: 1,
  ...more,
});

test("a side chat is a marked child session with reading tools", () => {
  expect(isSideChat({ parentSessionId: "main", overrides: { sideChat: true } })).toBe(true);
  expect(isSideChat({ parentSessionId: "main", overrides: {} })).toBe(false);
  // The mark alone isn't enough: a session without a parent is no side chat.
  expect(isSideChat({ parentSessionId: null, overrides: { sideChat: true } })).toBe(false);

  const tools = [
    { name: "Read", readOnly: true },
    { name: "Write", readOnly: false },
    { name: "Time", readOnly: true },
    { name: "mcp__a__look", readOnly: true },
    { name: "mcp__a__change", readOnly: false },
  ];
  const names = (mode: "chat" | "code") => sideChatTools(mode, tools).map(({ name }) => name);
  // Time only reads, but is neither a connector tool nor on the list of side chat tools, so it
  // drops out with the writing tools.
  expect(names("code")).toEqual(["Read", "mcp__a__look"]);
  expect(names("chat")).toEqual(["mcp__a__look"]);
  // Whitespace is collapsed first, which gives 104 characters. The cut keeps 79 of them, "Why "
  // and 75 x, and the ellipsis makes 80.
  expect(sideChatTitle(` Why\n ${"x".repeat(100)}`)).toBe(`Why ${"x".repeat(75)}…`);
});

test("the main conversation is shown by its beginning and its end", () => {
  const messages = ["a", "b", "c", "d"].map((letter) => said(letter.repeat(94)));
  // A message without text yields no block, so it must not count among those left out either.
  messages.splice(2, 0, said(""));
  const shown = (maxChars: number) =>
    mainTranscript(messages, maxChars)
      .split("\n\n")
      .map((block) => block.replace(/(\w)\1{9,}/g, "$1"));
  expect(shown(1_000)).toEqual(["User: a", "User: b", "User: c", "User: d"]);
  // Each block has 100 characters. After the first, 300 are left: d and c take 102 each with their
  // separators, and the remaining 96 are too few for b.
  expect(shown(400)).toEqual(["User: a", "[… 1 earlier message left out …]", "User: c", "User: d"]);
  // The first block is itself cut to a quarter of the room, so it is skipped here. What remains is
  // under the 200 characters from which a newest message is shown in pieces.
  expect(shown(100).slice(1)).toEqual(["[… 3 earlier messages left out …]"]);
  // A newest message that alone is too long is shown in pieces.
  const long = mainTranscript([said("Go"), said("x".repeat(5_000))], 1_000);
  // "User: Go" leaves 992 characters for a block of 5,006, so a little over 4,000 go. The block
  // still counts as shown, hence no line about earlier messages.
  expect(long).toMatch(/^User: Go\n\nUser: x+\n\[… 4\d+ characters left out …\]\nx+$/);
  expect(mainTranscript([said("")], 1_000)).toBe("");
});

test("the note goes in front of the newest question only", () => {
  const history = [said("One"), said("Two"), said("", { kind: "context" })];
  const noted = withSideChatNote(history, "Look");
  expect(noted.map(({ parts }) => parts.length)).toEqual([1, 2, 1]);
  expect(noted[1]?.parts[0]).toEqual({ type: "context", text: "Look" });
  expect(history[1]?.parts).toHaveLength(1);
  // With no normal user message the index is -1, so nothing matches and the note is dropped.
  expect(withSideChatNote(history.slice(2), "Look")).toEqual(history.slice(2));

  const overrides = new Map([
    ["notes/side-chat", "{{title}}|{{running}}|{{transcript}}|{{empty}}"],
  ]);
  // The title's opening bracket is replaced, so a title can't open a tag in the note. An empty
  // transcript sets the empty flag.
  expect(sideChatNote("A <env>", true, "", overrides)).toBe("A ‹env>|yes||yes");
});

test("older screenshots go in blocks, so that the history changes rarely", () => {
  const image: Part = { type: "image", mime: "image/png", blob: "b" };
  const shot = (id: string, name: string, images: number): Message[] => [
    said("", { role: "assistant", parts: [{ type: "tool_call", id, name, input: {} }] }),
    said("", {
      role: "tool",
      parts: [{ type: "tool_result", callId: id, content: Array(images).fill(image) }],
    }),
  ];
  const imagesLeft = (messages: readonly Message[]) =>
    messages.flatMap(({ parts }) =>
      parts.flatMap((part) =>
        part.type === "tool_result"
          ? part.content.filter(({ type }) => type === "image").length
          : [],
      ),
    );
  const seven = [
    ...shot("1", "Screenshot", 2),
    ...shot("2", "Read", 1),
    ...shot("3", "ComputerAction", 2),
    ...shot("4", "Screenshot", 3),
  ];
  // The screenshots hold 2 + 2 + 3 = 7 images, which is still tolerated at a limit of 3, and the
  // very same array comes back.
  expect(keepRecentScreenshots(seven, 3)).toBe(seven);
  const eight = [...seven, ...shot("5", "Screenshot", 1)];
  // The eighth image triggers a cut down to the newest 3, which takes one image out of the fourth
  // result. The image from Read stays.
  expect(imagesLeft(keepRecentScreenshots(eight, 3))).toEqual([0, 1, 0, 2, 1]);
  expect(imagesLeft(eight)).toEqual([2, 1, 2, 3, 1]);
});
