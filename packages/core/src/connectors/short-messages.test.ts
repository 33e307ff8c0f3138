/*
 * Feeds `withShortMessages` answers built from pieces of one MiB and checks on both sides of the
 * limit of 32 MiB which ones come through whole.
 */
import { expect, test } from "vitest";
import { withShortMessages } from "./short-messages.ts";

const MIB = 1024 * 1024;

/** Reads an answer of as many pieces of one MiB, each of which ends so. */
async function read(type: string, pieces: number, end = ""): Promise<number> {
  const piece = new TextEncoder().encode("x".repeat(MIB - end.length) + end);
  const body = ReadableStream.from(Array.from({ length: pieces }, () => piece));
  const send = withShortMessages(
    async () => new Response(body, { headers: { "content-type": type } }),
  );
  return (await (await send("https://example.org")).bytes()).length / MIB;
}

test("only a single message may not be too long", async () => {
  expect(await read("application/json", 32)).toBe(32);
  await expect(read("application/json", 33, "\n\n")).rejects.toThrow("answer is too long");
  // Each piece closes its event, so the count falls back to 4 bytes and 40 MiB pass; a lone line
  // break closes nothing.
  expect(await read("text/event-stream", 40, "\r\n\r\n")).toBe(40);
  await expect(read("text/event-stream", 33, "\n")).rejects.toThrow("answer is too long");
});
