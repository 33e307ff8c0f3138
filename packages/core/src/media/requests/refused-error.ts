import type { MessageError } from "@velmora/protocol/messages";

/** A service declined the request itself, so sending it again is of no use. */
export function refusedError(name: string, detail = ""): MessageError {
  const reason = detail.replace(/^.* request failed(?: \(\d+\))?: /s, "");
  return {
    code: "provider_refused",
    message: reason ? `${name} refused this: ${reason}` : `${name} refused this.`,
    retryable: false,
  };
}
