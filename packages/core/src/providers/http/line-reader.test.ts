/*
 * Checks the line reader and the two parsers built on it, for SSE and for JSON lines. Bodies are
 * made from chosen chunks, because the results must not depend on where the network cuts the
 * bytes, and they record whether they were cancelled, because ending early must close the
 * connection.
 */
import { expect, test } from "vitest";
import { parseNDJSON } from "./json-lines-reader.ts";
import { readLines } from "./line-reader.ts";
import { parseSSE } from "./sse-reader.ts";

const encode = (text: string) => new TextEncoder().encode(text);

async function collect<Item>(items: AsyncIterable<Item>): Promise<Item[]> {
  const all: Item[] = [];
  for await (const item of items) all.push(item);
  return all;
}

/**
 * Hands out one chunk per pull and closes once they run out. The state object is shared with the
 * caller, so cancelled can be read after the body was used.
 */
function bodyOf(...chunks: Uint8Array[]) {
  const state = { cancelled: false };
  let sent = 0;
  const body = new ReadableStream<Uint8Array>({
    pull(controller) {
      const next = chunks[sent++];
      if (next) controller.enqueue(next);
      else controller.close();
    },
    cancel() {
      state.cancelled = true;
    },
  });
  return { body, state };
}

/**
 * The hardest cut: it parts "\r" from "\n" and splits the bytes of "ü" and "☕", so the decoder has
 * to keep its state between chunks.
 */
const byteByByte = (text: string) => bodyOf(...Array.from(encode(text), (b) => Uint8Array.of(b)));

test.each([
  ["a\r\nb\rc\n\nd", ["a", "b", "c", "", "d"]],
  ["ende\n", ["ende"]],
  ["grün ☕\r\n", ["grün ☕"]],
  ["a\r", ["a"]],
  ["", []],
])("%j is cut into the same lines however it arrives", async (text, lines) => {
  // Flattened, since how the lines are grouped depends on how they arrive.
  expect((await collect(readLines(byteByByte(text).body))).flat()).toEqual(lines);
  expect((await collect(readLines(bodyOf(encode(text)).body))).flat()).toEqual(lines);
});

test("a long line in many small pieces takes no quadratic time", async () => {
  const piece = encode("x".repeat(1_000));
  const chunks = Array.from({ length: 20_000 }, () => piece);
  // No line break comes before the end, so everything arrives as one list with one line of 20,000
  // × 1,000 characters.
  const [lines] = await collect(readLines(bodyOf(...chunks).body));
  expect(lines?.[0]?.length).toBe(20_000_000);
});

test("a line that never ends isn't kept for ever", async () => {
  const piece = encode("x".repeat(1_000_000));
  const body = new ReadableStream<Uint8Array>({ pull: (controller) => controller.enqueue(piece) });
  // The limit is 100,000,000 characters, so the 101st piece ends the reading.
  await expect(collect(readLines(body))).rejects.toThrow("without an end");
});

test("a reader that stops early closes the body, and so does a cancellation while it waits", async () => {
  const first = bodyOf(encode("a\nb\n"), encode("c\n"), encode("d\n"));
  for await (const [line] of readLines(first.body)) if (line === "a") break;
  expect(first.state.cancelled).toBe(true);

  let cancelled = false;
  const silent = new ReadableStream<Uint8Array>({
    cancel() {
      cancelled = true;
    },
  });
  const stop = new AbortController();
  // The generator runs up to its first pending read within this call, so its abort listener is in
  // place before the next line aborts. Cancelling then settles the read, and the signal's reason
  // is thrown.
  const reading = collect(readLines(silent, stop.signal));
  stop.abort(new Error("stopped by the person"));
  await expect(reading).rejects.toThrow("stopped by the person");
  expect(cancelled).toBe(true);
});

// "forgotten" names an event without data, so the blank line drops it. A bare "data" adds an empty
// string, and the id 7 carries over to the second event.
test("events take the standard's fields and end at [DONE]", async () => {
  const text = [
    ": a comment",
    "event: forgotten",
    "",
    "id: 7",
    "data: one",
    "data:two",
    "",
    "event:delta",
    "retry: 10",
    "data",
    "",
    "data: [DONE]",
    "",
    "data: never",
    "",
  ].join("\r\n");
  const stream = byteByByte(text);
  const events = [
    { event: "message", data: "one\ntwo", id: "7" },
    { event: "delta", data: "", id: "7" },
  ];
  expect((await collect(parseSSE(stream.body))).flat()).toEqual(events);
  expect(stream.state.cancelled).toBe(true);
  // In one chunk, both events come in a single list.
  expect(await collect(parseSSE(bodyOf(encode(text)).body))).toEqual([events]);
  // The last event lacks its blank line and still counts when the body ends.
  const unfinished = bodyOf(encode("data: {}\n\ndata: last"));
  expect((await collect(parseSSE(unfinished.body))).flat().map((event) => event.data)).toEqual([
    "{}",
    "last",
  ]);
});

// Blank lines and the cut-off object yield nothing, while " 2 " is a whole JSON value of its own.
test("a broken line of JSON is left out", async () => {
  const { body } = bodyOf(encode('{"a":1}\n\n  \n{"b":\n 2 \n'));
  expect(await collect(parseNDJSON(body))).toEqual([{ a: 1 }, 2]);
});
