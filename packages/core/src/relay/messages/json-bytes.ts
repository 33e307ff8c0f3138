/*
 * Turns a message into the bytes of its JSON, without holding up the event loop for all of a huge
 * text at once. A message without long texts is written in one go. Otherwise a random mark stands
 * in for each long text, the frame around them is split at the marks, and the texts are written
 * into the gaps.
 */
import { randomUUID } from "node:crypto";
import { setImmediate as others } from "node:timers/promises";

/** A text from here on is written piece by piece, with room for everybody else in between. */
const LONG_TEXT = 512 * 1024;

/** A message as JSON. Fails for what JSON can't hold. */
export async function jsonBytes(message: unknown): Promise<Buffer> {
  if (!hasLongText(message)) return Buffer.from(jsonOf(message));
  const mark = randomUUID();
  const texts: string[] = [];
  // The replacer meets values in the order they are written, so the first text collected belongs
  // to the first mark.
  const frame = jsonOf(message, (_key, value) => {
    if (!isLongText(value)) return value;
    texts.push(value);
    return mark;
  });
  const pieces: Buffer[] = [];
  // Two marks give three parts: the texts go before parts 1 and 2.
  for (const [index, part] of frame.split(`"${mark}"`).entries()) {
    if (index > 0) await writeText(texts[index - 1] ?? "", pieces);
    pieces.push(Buffer.from(part));
  }
  return Buffer.concat(pieces);
}

async function writeText(text: string, pieces: Buffer[]): Promise<void> {
  pieces.push(Buffer.from('"'));
  for (let start = 0, end = 0; start < text.length; start = end) {
    // Cut apart, each half would come out as an escape of its own.
    end = Math.min(text.length, start + LONG_TEXT);
    // The two halves of a character belong together.
    if (end < text.length && isFirstHalf(text.charCodeAt(end - 1))) end--;
    // Each piece comes with its own quotes, which must go: the text has one pair.
    pieces.push(Buffer.from(JSON.stringify(text.slice(start, end)).slice(1, -1)));
    await others();
  }
  pieces.push(Buffer.from('"'));
}

const isFirstHalf = (code: number) => code >= 0xd800 && code <= 0xdbff;

const isLongText = (value: unknown): value is string =>
  typeof value === "string" && value.length > LONG_TEXT;

function hasLongText(value: unknown): boolean {
  if (typeof value === "object" && value !== null) return Object.values(value).some(hasLongText);
  return isLongText(value);
}

function jsonOf(message: unknown, replacer?: (key: string, value: unknown) => unknown): string {
  const refusal = "Only JSON values can be sent.";
  let json: string | undefined;
  try {
    json = JSON.stringify(message, replacer);
  } catch (cause) {
    throw new TypeError(refusal, { cause });
  }
  // `undefined` and functions give no JSON, but don't throw either.
  if (json === undefined) throw new TypeError(refusal);
  return json;
}
