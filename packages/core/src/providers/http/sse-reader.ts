import { readLines } from "./line-reader.ts";

export interface SseEvent {
  readonly event: string;
  readonly data: string;
  /** The last id that the stream named, also by an earlier event. */
  readonly id?: string;
}

/** The data with which model services end their stream. */
const END = "[DONE]";

/** The events of a response while it arrives; those that come together in one list, as its lines. */
export async function* parseSSE(
  body: ReadableStream<Uint8Array>,
  signal?: AbortSignal,
): AsyncGenerator<readonly SseEvent[], void, undefined> {
  let event = "";
  let data: string[] = [];
  let id: string | undefined;
  const take = (): SseEvent => {
    const whole = {
      event: event || "message",
      data: data.join("\n"),
      ...(id !== undefined && { id }),
    };
    event = "";
    data = [];
    return whole;
  };
  for await (const lines of readLines(body, signal)) {
    const events: SseEvent[] = [];
    for (const line of lines) {
      if (line !== "") {
        const [field, value] = splitField(line);
        if (field === "data") data.push(value);
        else if (field === "event") event = value;
        else if (field === "id") id = value;
      } else if (data.length === 0) {
        event = "";
      } else {
        const whole = take();
        if (whole.data === END) {
          yield events;
          return;
        }
        events.push(whole);
      }
    }
    yield events;
  }
  if (data.length === 0) return;
  const last = take();
  if (last.data !== END) yield [last];
}

/** A comment, which begins with ":", gets an empty name. */
function splitField(line: string): [name: string, value: string] {
  const colon = line.indexOf(":");
  if (colon < 0) return [line, ""];
  const start = line[colon + 1] === " " ? colon + 2 : colon + 1;
  return [line.slice(0, colon), line.slice(start)];
}
