/*
 * Turns a failed HTTP response of Mistral into the app's own error, and digs readable text out of
 * error bodies. The same text extraction also serves errors that arrive inside a stream.
 */
import type { MessageError } from "@velmora/protocol/messages";
import { isRecord, parseJson, rec, str } from "../../loose-values.ts";
import type { ProviderInstance } from "../model-adapter.ts";
import { classifyError, extractErrorMessage, withRetryAfter } from "../provider-errors.ts";

const VIBE_ALLOWANCE =
  ". The plan's Vibe allowance starts again at the next billing period, or turn on pay-as-you-go in Mistral's console.";

/** @param body the text of the failed response, which can be read only once */
export function mistralHttpError(
  instance: ProviderInstance,
  response: Response,
  body: string,
): MessageError {
  const kind = str(rec(parseJson(body)).type) ?? "";
  const message = mistralErrorMessage(body) || response.statusText;
  const error = classifyError(instance, response.status, kind, message);
  if (instance.type === "mistral-vibe" && error.code === "provider_quota") {
    // Returns without withRetryAfter, so a plan's quota error gets the hint about its allowance
    // instead.
    return { ...error, message: error.message + VIBE_ALLOWANCE };
  }
  return withRetryAfter(error, response);
}

/** The readable text of an error's body, without the files that it quotes. */
export function mistralErrorMessage(body: string): string {
  // Shortens a quoted data URL with at least 16 base64 characters to "data:…", so that an image
  // can't flood the message.
  return mistralErrorText(body).replace(/data:[^,\s"]{0,100},[a-z\d+/]{16,}=*/gi, "data:…");
}

function mistralErrorText(body: string): string {
  const json = rec(parseJson(body.trim()));
  const message = str(json.message);
  // The message can itself be JSON in a string; only one that starts with a brace is parsed.
  const inner = message?.startsWith("{") ? parseJson(message) : json.message;
  return extractErrorMessage(isRecord(inner) ? JSON.stringify(inner) : body);
}
