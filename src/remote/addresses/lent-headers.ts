/** Would have the server behind the address believe that the request came another way, or to another. */
const ROUTING_HEADERS = /^(?:host|forwarded|x-real-ip|x-forwarded-.*|proxy-.*)$/i;

/**
 * Say where a request ends. With false ones a second request could hide in the body, to a path that
 * isn't lent.
 */
const FRAMING_HEADERS =
  /^(?:connection|content-length|expect|keep-alive|te|trailer|transfer-encoding|upgrade)$/i;

/** What the server may set on a request to a lent address. */
export function lentHeaders(headers: Readonly<Record<string, string>>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).filter(
      ([name]) => !ROUTING_HEADERS.test(name) && !FRAMING_HEADERS.test(name),
    ),
  );
}
