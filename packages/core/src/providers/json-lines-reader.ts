import { readLines } from "./line-reader.ts";

/** One JSON value a line. A line that doesn't parse is left out. */
export async function* parseNDJSON(
  body: ReadableStream<Uint8Array>,
  signal?: AbortSignal,
): AsyncGenerator<unknown, void, undefined> {
  for await (const line of readLines(body, signal)) {
    let value: unknown;
    try {
      value = JSON.parse(line);
    } catch {
      continue;
    }
    yield value;
  }
}
