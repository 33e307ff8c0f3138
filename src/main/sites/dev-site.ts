import type { Site } from "../../runtime/addresses/address-server.ts";

/** The window UI as a development server has it now, under the app's own address. */
export function devSite(address: string): Site {
  return async ({ url, headers }) => {
    const { pathname, search } = new URL(url);
    const accept = headers.get("accept") ?? "*/*";
    const answer = await fetch(new URL(pathname + search, address), { headers: { accept } });
    const type = answer.headers.get("content-type") ?? "application/octet-stream";
    // Its pages have scripts within them, which the app's content policy forbids.
    return new Response(answer.body, {
      status: answer.status,
      headers: { "Content-Type": type, "Cache-Control": "no-store" },
    });
  };
}
