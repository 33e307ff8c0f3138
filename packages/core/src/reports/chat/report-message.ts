/** One message of a conversation, as a report shows it. */
import type { Message, Part } from "@velmora/protocol/messages";
import type { ReportMessage, ReportPart } from "@velmora/protocol/report-chat";
import { cutText, cutToEnd } from "../../cut-text.ts";
import { type PrivateWords, scrubSecrets } from "../redaction/scrub-secrets.ts";

/** How many characters each kind of part may have. Notes and thoughts without room are left out. */
export interface Caps {
  readonly text: number;
  readonly thinking: number;
  readonly input: number;
  readonly result: number;
  readonly context: number;
}

/**
 * For messages that are taken whole; very long parts are cut even then.
 */
export const FULL: Caps = {
  ...{ text: 40_000, thinking: 6000, input: 10_000, result: 16_000, context: 6000 },
};
/**
 * For messages that only get a place in a shorter form.
 */
export const SHORT: Caps = {
  ...{ text: 8000, thinking: 1000, input: 2000, result: 3000, context: 1000 },
};
/**
 * Zero leaves out thoughts and notes altogether, where a small cap would still keep a piece of
 * each.
 */
export const SUB_AGENT: Caps = {
  ...{ text: 4000, thinking: 0, input: 1500, result: 2000, context: 0 },
};

/**
 * Counted after parts without content for the report are dropped, so those use up no place.
 */
const MAX_PARTS = 400;

/**
 * Optional fields are left out when they are empty. `index` is the place in the whole
 * conversation, not in the excerpt, and is what later steps use to find the original again.
 */
export function reportMessage(
  message: Message,
  index: number,
  caps: Caps,
  who: PrivateWords,
): ReportMessage {
  const { role, kind, createdAt, model, author, stopReason, error, usage, parts } = message;
  // Code and message are scrubbed as one text, before the cut to 2000.
  const failure = error && scrubSecrets(`${error.code}: ${error.message}`, who);
  const used = numbersOf(usage);
  return {
    ...{ index, role, kind, createdAt },
    ...(model && { model: cutText(model, 160) }),
    ...(author && { author: cutText(author, 80) }),
    ...(stopReason && { stopReason }),
    ...(failure && { error: cutText(failure, 2000) }),
    ...(used && { usage: used }),
    parts: parts.flatMap((part) => reportPart(part, caps, who) ?? []).slice(0, MAX_PARTS),
  };
}

/** The numbers of a record that has any. */
export function numbersOf(record: object | null | undefined): Record<string, number> | undefined {
  // Strings, nested objects and nulls are dropped. A missing record counts as an empty one, and
  // both give undefined, not an empty object.
  const numbers = Object.entries(record ?? {}).filter(([, value]) => typeof value === "number");
  return numbers.length > 0 ? Object.fromEntries(numbers) : undefined;
}

/**
 * Undefined means that the part is left out of the message.
 */
function reportPart(part: Part, caps: Caps, who: PrivateWords): ReportPart | undefined {
  // Scrubbing sees the full text, so a secret can't be split by the cut. The count of characters
  // left out is therefore that of the scrubbed text.
  const shorten = (text: string, cap: number) => shortened(scrubSecrets(text, who), cap);
  switch (part.type) {
    case "text":
      return { type: "text", ...shorten(part.text, caps.text) };
    case "thinking": {
      if (caps.thinking === 0) return undefined;
      const redacted = part.redacted && { redacted: true };
      return { type: "thinking", ...shorten(part.text, caps.thinking), ...redacted };
    }
    case "tool_call": {
      // The shortened text becomes `input`; the rest holds `cut`, and only if something was left
      // out.
      const { text: input, ...cut } = shorten(inputText(part.input), caps.input);
      const [id, name] = [cutText(part.id, 120), cutText(part.name, 120)];
      return { type: "tool_call", id, name, input, ...cut };
    }
    case "tool_result": {
      const { callId, content, isError, generated = [] } = part;
      const texts = content.flatMap((one) => (one.type === "text" ? one.text : []));
      // Whatever in the content isn't text counts as an image. Three entries with one text, and
      // one generated image, make 3 - 1 + 1 = 3.
      const images = content.length - texts.length + generated.length;
      return {
        type: "tool_result",
        callId: cutText(callId, 120),
        ...shorten(texts.join("\n"), caps.result),
        ...(isError && { isError }),
        ...(images > 0 && { images }),
      };
    }
    case "image":
      return { type: "image", mime: cutText(part.mime, 80) };
    case "document": {
      // Keeps only what follows the last slash or backslash, so folders aren't told:
      // \"/srv/ada.txt\" becomes \"ada.txt\" before private words are replaced.
      const name = scrubSecrets(part.name.split(/[/\\]/).at(-1) ?? "", who);
      return { type: "document", mime: cutText(part.mime, 120), name: cutText(name, 300) };
    }
    case "context":
      if (caps.context === 0 || part.text.trim() === "") return undefined;
      return { type: "context", ...shorten(part.text, caps.context) };
  }
}

function inputText(input: unknown): string {
  // A string stays as it is, without quotes. JSON.stringify answers undefined for undefined, which
  // becomes an empty text.
  return typeof input === "string" ? input : (JSON.stringify(input, null, 1) ?? "");
}

/**
 * Keeps both ends, with more of the start: a cap of 3000 gives 2100 characters of head and 900 of
 * tail. The note between them comes on top of the cap.
 */
function shortened(text: string, cap: number): { text: string; cut?: number } {
  if (text.length <= cap) return { text };
  const headChars = Math.floor(cap * 0.7);
  const head = cutText(text, headChars);
  const tail = cutToEnd(text, cap - headChars);
  // Measured from the pieces themselves, so the number stays right if a helper returns fewer
  // characters than it may.
  const cut = text.length - head.length - tail.length;
  const note = `… [${cut.toLocaleString("en-US")} characters left out] …`;
  return { text: `${head}\n${note}\n${tail}`, cut };
}
