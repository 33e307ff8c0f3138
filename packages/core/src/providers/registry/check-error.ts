import { isAbortError, noAnswerError } from "../provider-errors.ts";

/** The sentence that tells an admin why a provider couldn't be checked. */
export function checkError(failure: unknown, baseUrl: string, timeoutMs: number): string {
  if (isAbortError(failure)) return noAnswerError(baseUrl, timeoutMs);
  if (
    failure instanceof TypeError &&
    /fetch failed|failed to fetch|network/i.test(failure.message)
  ) {
    const host = URL.parse(baseUrl)?.host || baseUrl;
    return `Couldn’t connect to ${host}. It may be switched off, or the network between here and there is down.`;
  }
  return failure instanceof Error ? failure.message : "Unreachable";
}
