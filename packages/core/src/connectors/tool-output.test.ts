/*
 * Checks how `toOutput` turns the blocks of a tool's result into text and picture parts. A helper
 * runs it with a blob store that keeps nothing and a mask that replaces the word "secret". The
 * cases cover the length limit, the sentences that stand in for blocks a model isn't shown, and
 * results that bring no text.
 */
import type { ContentBlock } from "@modelcontextprotocol/client";
import { expect, test } from "vitest";
import { toOutput } from "./tool-output.ts";

/**
 * Answers the bytes themselves, read as text, in place of a hash, so a picture made from "point"
 * is expected back as the blob "point".
 */
const put = async (bytes: Uint8Array, mime: string) => ({
  sha256: Buffer.from(bytes).toString(),
  size: bytes.length,
  mime,
});
const output = (content: ContentBlock[], more = {}) =>
  toOutput({ content, ...more }, { put }, (text) => text.replaceAll("secret", "••••"));
const text = (said: string) => ({ type: "text" as const, text: said });
const image = (mimeType: string) => ({
  type: "image" as const,
  data: Buffer.from("point").toString("base64"),
  mimeType,
});

test("a long result is cut, but keeps its pictures", async () => {
  const long = text("x".repeat(60_000));
  // The texts have 60,000 + 60,000 + 4 = 120,004 characters. The second is cut to the 40,000 that
  // are left, and "more" finds no room and leaves no part.
  const { content } = await output([long, long, text("more"), image("image/png")]);
  expect(content).toEqual([
    long,
    text("x".repeat(40_000)),
    { type: "image", mime: "image/png", blob: "point" },
    text("\n[Output truncated: showing 100000 of 120004 characters.]"),
  ]);
});

const uri = "file:///notes.md";
test.each<[ContentBlock, string]>([
  [text("A secret."), "A ••••."],
  [image("image/svg+xml"), "[An image (image/svg+xml) that can't be shown here.]"],
  [
    { type: "audio", data: "", mimeType: "audio/wav" },
    "[Audio (audio/wav) that can't be played here.]",
  ],
  [{ type: "resource_link", name: "notes", uri }, `[Resource notes: ${uri}]`],
  [
    { type: "resource_link", name: "notes", uri, mimeType: "text/markdown", description: "Mine" },
    `[Resource notes: ${uri} (text/markdown) – Mine]`,
  ],
  [{ type: "resource", resource: { uri, text: "Hi." } }, `[Resource ${uri}]\nHi.`],
  [
    { type: "resource", resource: { uri, blob: "AAAAAA==", mimeType: "image/png" } },
    `[Resource ${uri} (image/png): 6 bytes of binary data, not shown]`,
  ],
])("a block of the type $0.type", async (block, said) => {
  expect(await output([block])).toEqual({ content: [text(said)] });
});

test("a result without content tells its structure, and a failure stays one", async () => {
  const structured = { structuredContent: { a: [1] }, isError: true };
  expect(await output([], structured)).toEqual({ content: [text('{"a":[1]}')], isError: true });
  // An empty text adds no part, so the placeholder steps in although there was a block.
  expect(await output([text("")])).toEqual({ content: [text("(no output)")] });
});
