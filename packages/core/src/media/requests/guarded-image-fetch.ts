import type { HttpFetch } from "../../http/follow-redirects.ts";

export const MAX_RESPONSE_BYTES = 256 * 1_048_576;

const MAX_REDIRECTS = 3;
const WITHOUT_BODY: readonly number[] = [101, 204, 205, 304];

/**
 * What dialects send their requests with. The provider's key and headers go to no other server than
 * the one asked, whatever it answers, and no answer fills the memory.
 */
export function guardedImageFetch(inner: HttpFetch, maxBytes = MAX_RESPONSE_BYTES): HttpFetch {
  return async (input, init = {}) => {
    let url = new URL(input instanceof Request ? input.url : input);
    let request: Parameters<HttpFetch>[1] = init;
    for (let followed = 0; ; followed += 1) {
      const response = await inner(url.href, { ...request, redirect: "manual" });
      const location = response.headers.get("location");
      if (response.status < 300 || response.status > 399 || location === null) {
        return limited(response, maxBytes);
      }
      await response.body?.cancel();
      const next = new URL(location, url);
      if (next.origin !== url.origin) {
        throw new Error(`${url.host} redirected to another host, which isn't followed.`);
      }
      if (followed === MAX_REDIRECTS) throw new Error("Too many redirects.");
      request = redirected(request, response.status);
      url = next;
    }
  };
}

function redirected(init: RequestInit, status: number): RequestInit {
  const isPost = init.method?.toUpperCase() === "POST";
  const becomesGet = status === 303 || (isPost && (status === 301 || status === 302));
  return becomesGet ? { ...init, method: "GET", body: undefined } : init;
}

function limited(response: Response, maxBytes: number): Response {
  if (!response.body || WITHOUT_BODY.includes(response.status)) return response;
  let size = 0;
  const body = response.body.pipeThrough(
    new TransformStream<Uint8Array, Uint8Array>({
      transform: (piece, to) => {
        size += piece.length;
        if (size > maxBytes) throw new Error("The answer is too large.");
        to.enqueue(piece);
      },
    }),
  );
  const { status, statusText, headers } = response;
  return new Response(body, { status, statusText, headers });
}
