/*
 * Sorts the HTTP reply of a decision server into one of four outcomes and finds the words for a
 * failure. `readReply` parses the text for its body, while `errorText` parses it once more for the
 * server's own message and masks the key in it. The checks run in a fixed order: unknown endpoint,
 * model not loaded, answers, and last a failure with advice that depends on the status.
 */
import { parseJson, rec, str } from "../loose-values.ts";
import { redact } from "../providers/redact.ts";
import type { DecisionAccess } from "./decision-access.ts";
import type { DecisionTarget } from "./decision-target.ts";

/** What became of one request, before its answers are read. */
export type Reply =
  | { readonly type: "answer"; readonly body: unknown }
  /** The server doesn't know such requests. */
  | { readonly type: "unknown"; readonly words: string | undefined }
  | { readonly type: "unloaded" }
  | { readonly type: "failed"; readonly message: string };

/**
 * Tested whatever the status is: a 200 whose error says "unexpected endpoint" and that has no
 * answers counts as unknown too.
 */
const UNKNOWN_ENDPOINT =
  /unexpected endpoint|unknown (?:endpoint|route|path)|no route|not found|cannot post|unsupported (?:endpoint|path)/i;

const NOT_LOADED =
  /not loaded|no (?:decision )?model (?:is )?loaded|load (?:a|the) (?:decision )?model|requires a loaded/i;

export interface Answered {
  readonly status: number;
  readonly text: string;
}

export function readReply(
  { status, text }: Answered,
  { source, model }: Pick<DecisionTarget, "source" | "model">,
  access: DecisionAccess,
): Reply {
  const body = parseJson(text);
  const words = errorText(text, access);
  const said = words ?? "";
  const hasAnswers = rec(body).answers !== undefined;
  // A missing model is answered with the same status as a missing endpoint.
  if (status === 404 && !/model/i.test(said)) return { type: "unknown", words };
  if (status === 405 || (!hasAnswers && UNKNOWN_ENDPOINT.test(said))) {
    return { type: "unknown", words };
  }
  // A body with answers never counts as unloaded, even if it also carries an error that fits the
  // pattern.
  if (!hasAnswers && NOT_LOADED.test(said)) return { type: "unloaded" };

  const isSuccess = status >= 200 && status < 300;
  if (isSuccess && hasAnswers) return { type: "answer", body };
  const otherwise = isSuccess ? " without answers." : ".";
  // The server's words replace the standard ending: 500 with "busy" ends in "answered 500: busy",
  // and 200 with neither words nor answers in "answered 200 without answers."
  const message = `${source.provider} answered ${status}${words ? `: ${words}` : otherwise}`;
  return { type: "failed", message: message + adviceFor(status, model) };
}

/** What the service itself says about a failure, without the key that it may quote. */
export function errorText(text: string, access: DecisionAccess): string | undefined {
  const { error, detail, message } = rec(parseJson(text));
  const within = rec(error);
  // The first text that isn't empty wins, so `{"error":"x"}` and `{"error":{"message":"x"}}` both
  // give "x".
  const words = [error, within.message, within.detail, detail, message].map(str).find(Boolean);
  return words && redact(words, access);
}

function adviceFor(status: number, model: string): string {
  if (status === 401 || status === 403) return " Check its key in Settings.";
  return status === 404 ? ` Is ${model} still there?` : "";
}
