import { redact } from "../../providers/redact.ts";
import type { ImageFinish, ImageInstance } from "../media-adapter.ts";
import { failure, refusal, soundsRefused } from "../requests/service-answers.ts";

/** The end of a job that failed at its service, which gave this reason. */
export function jobFailure(
  instance: ImageInstance,
  reason: string,
  retryable = false,
): ImageFinish {
  if (soundsRefused(reason)) return refusal(instance, reason);
  const message = `${instance.name}: ${redact(reason, instance)}`;
  return failure({ code: "provider_error", message, retryable });
}
