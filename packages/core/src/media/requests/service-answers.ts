/** What hosted media services say, as every dialect reads it. */
import type { ImageCapabilities } from "@velmora/protocol/images";
import type { MessageError } from "@velmora/protocol/messages";
import { modelRef } from "@velmora/protocol/models";
import { arr, isRecord, num, parseJson, rec, str } from "../../loose-values.ts";
import { classifyError, extractErrorMessage, httpError } from "../../providers/provider-errors.ts";
import { redact } from "../../providers/redact.ts";
import type { ImageEvent, ImageFinish, ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { refusedError } from "./refused-error.ts";

/** @param source `detected` by the service, from our `catalog`, or typed in by somebody (`default`) */
export function listedModel(
  { id }: Pick<ImageInstance, "id">,
  modelId: string,
  capabilities: ImageCapabilities,
  source: "detected" | "catalog" | "default",
  { displayName, description }: { displayName?: string; description?: string } = {},
): ListedMediaModel {
  // Only a missing displayName falls back to the id, so an empty one is kept, while an empty
  // description is left out like a missing one.
  return {
    ref: modelRef(id, modelId),
    providerId: id,
    modelId,
    displayName: displayName ?? modelId,
    capabilities,
    source,
    ...(description && { description }),
  };
}

/**
 * Matched anywhere and in either case, so "moderat" covers both moderation and moderated. Such
 * loose words also turn up in other failures, which is why failureOf asks for a fitting status as
 * well.
 */
const REFUSAL =
  /moderat|safety|content.?(?:policy|filter)|responsible.?ai|prohibited|flagged|blocked|nsfw|sensitive|public.?figure/i;
/**
 * A 429 or a 5xx isn't here, so by default failureOf treats those as errors, whatever their words
 * are.
 */
export const REFUSAL_STATUSES: readonly number[] = [400, 403, 422];
/**
 * Meant for an error's code, where the looser words of REFUSAL aren't tried.
 */
const REFUSED_CODES = /moderation|content_policy|content_filter|contentfilter/i;

export const soundsRefused = (text: string) => REFUSAL.test(text);

/**
 * The detail is redacted before it becomes part of the message, since a service may quote the key
 * it was sent. refusedError then cuts a lead such as "Painter request failed (400): ", so that
 * only the service's own reason follows "refused this".
 */
export function refusal(instance: ImageInstance, detail?: string): ImageFinish {
  const reason = detail && redact(detail, instance);
  return { type: "finish", reason: "refused", error: refusedError(instance.name, reason) };
}

export const failure = (error: MessageError): ImageFinish => ({
  type: "finish",
  reason: "error",
  error,
});

/** For an answer that holds nothing usable. */
export function noImage(instance: ImageInstance, detail?: string, retryable = false): ImageFinish {
  // An empty detail counts as none and gives a full stop instead of a colon with nothing behind
  // it.
  const reason = detail ? `: ${redact(detail, instance)}` : ".";
  const message = `${instance.name} sent no image${reason}`;
  return failure({ code: "provider_error", message, retryable });
}

/** The end of a job whose request was answered with a failed status. */
export async function failureOf(
  instance: ImageInstance,
  response: Response,
  isRefusal = (status: number, body: string) =>
    REFUSAL_STATUSES.includes(status) && soundsRefused(body),
): Promise<ImageFinish> {
  // Read from a clone, because a body can be read only once and httpError needs it afterwards. A
  // body that breaks off counts as empty, which by default is no refusal.
  const body = await response
    .clone()
    .text()
    .catch(() => "");
  if (isRefusal(response.status, body)) return refusal(instance, readableError(body));
  return failure(await httpError(response, instance));
}

/** The sentences in an error's body. */
function readableError(body: string): string {
  // Both lists may hold plain strings or records with a msg, and an entry with neither vanishes in
  // the flatMap. So errors of ["Flagged."] and detail of [{ msg: "Too much." }, { loc: ["body"] }]
  // become "Flagged. Too much."
  const { errors, detail } = rec(parseJson(body));
  const told = [...arr(errors), ...arr(detail)].flatMap(
    (entry) => str(entry) ?? str(rec(entry).msg) ?? [],
  );
  return told.length > 0 ? told.join(" ") : extractErrorMessage(body);
}

/** The end of a job whose stream told of an error. */
export function streamedError(
  instance: ImageInstance,
  event: Readonly<Record<string, unknown>>,
): ImageFinish {
  // Some events wrap the error in a record, others are the error themselves.
  const error = isRecord(event.error) ? event.error : event;
  const code = str(error.code) ?? str(error.type) ?? "";
  const message = str(error.message) ?? "";
  // Either sign is enough: a telling code with an empty message, or a telling message under a code
  // that says nothing, such as "error".
  if (REFUSED_CODES.test(code) || soundsRefused(message)) return refusal(instance, message);
  return failure(classifyError(instance, undefined, code, message));
}

/**
 * 5,000,000,000 ticks are half a dollar.
 */
const TICKS_PER_DOLLAR = 10_000_000_000;

/** Nothing when the record tells neither tokens nor a cost. */
export function usageEvent(usage: unknown): Extract<ImageEvent, { type: "usage" }> | undefined {
  const { cost, cost_in_usd_ticks, input_tokens, output_tokens } = rec(usage);
  const ticks = num(cost_in_usd_ticks);
  // A cost in dollars wins, even when it is 0; the ticks are converted only in its absence.
  const costUsd = num(cost) ?? (ticks === undefined ? undefined : ticks / TICKS_PER_DOLLAR);
  const input = num(input_tokens);
  const output = num(output_tokens);
  if (costUsd === undefined && input === undefined && output === undefined) return undefined;
  // Compared with undefined instead of tested for truth, so a count or cost of 0 stays in the
  // event.
  return {
    type: "usage",
    ...(costUsd !== undefined && { costUsd }),
    ...(input !== undefined && { input }),
    ...(output !== undefined && { output }),
  };
}
