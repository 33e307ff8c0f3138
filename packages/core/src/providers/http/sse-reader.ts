import { readLines } from "./line-reader.ts";

export interface SseEvent {
  readonly event: string;
  readonly data: string;
  /** The last id that the stream named, also by an earlier event. */
  readonly id?: string;
}

/** The data with which model services end their stream. */
const END = "[DONE]";

/** The name of the one event as which a body comes that is no stream. */
export const WHOLE_BODY = "whole body";

/** So begins JSON or a web page, and no field of an event. */
const NO_FIELD = /^\s*[{[<]/;

const LONGEST_WHOLE_BODY = 32_000_000;

/**
 * The events of a response while it arrives; those that come together in one list, as its lines.
 * @param wholeToo some servers answer a request for a stream with something else
 */
export async function* parseSSE(
  body: ReadableStream<Uint8Array>,
  signal?: AbortSignal,
  wholeToo = false,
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
  let isNew = wholeToo;
  let whole: string | undefined;
  for await (const lines of readLines(body, signal)) {
    if (isNew) {
      const first = lines.find((line) => line.trim() !== "") ?? "";
      isNew = first === "";
      if (NO_FIELD.test(first)) whole = "";
    }
    if (whole !== undefined) {
      whole += `${lines.join("\n")}\n`;
      if (whole.length > LONGEST_WHOLE_BODY) throw new Error("The server’s answer doesn’t end.");
      continue;
    }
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
  if (whole !== undefined) yield [{ event: WHOLE_BODY, data: whole }];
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
