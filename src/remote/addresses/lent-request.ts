import type { HttpFetch } from "@velmora/core/http/follow-redirects";
import { networkCode } from "@velmora/core/http/network-code";
import { messageOf } from "@velmora/core/message-of";
import type { DeviceHttpLine } from "@velmora/core/workspaces/devices/device-fetch";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { lineChannel } from "../line-emitter.ts";
import { lentHeaders } from "./lent-headers.ts";

type HttpStart = Extract<DeviceStart, { kind: "http" }>;

/** Sends one request and streams its answer back. The channel's end aborts it. */
export function lentRequest(start: HttpStart, send: HttpFetch): LineChannel {
  const stop = new AbortController();
  const channel = lineChannel<DeviceHttpLine>(() => stop.abort());
  const { signal } = stop;
  stream(start, send, signal, channel.emit)
    .catch((error: unknown) => {
      if (signal.aborted) return;
      const code = networkCode(error);
      void channel.emit({ error: messageOf(error), ...(code && { code }) });
    })
    .finally(channel.end);
  return channel;
}

async function stream(
  { url, method, headers, body }: HttpStart,
  send: HttpFetch,
  signal: AbortSignal,
  emit: (line: DeviceHttpLine) => Promise<void>,
): Promise<void> {
  const response = await send(url, {
    method,
    headers: lentHeaders(headers),
    ...(body !== undefined && { body: Buffer.from(body, "base64") }),
    // Another address may not be lent; the server decides whether it asks for that too.
    redirect: "manual",
    signal,
  });
  const shown = new Headers(response.headers);
  shown.delete("set-cookie");
  await emit({ head: { status: response.status, headers: Object.fromEntries(shown) } });
  for await (const piece of response.body ?? []) {
    // The server behind the address may be much faster than the link.
    await emit({ chunk: Buffer.from(piece).toString("base64") });
  }
}
