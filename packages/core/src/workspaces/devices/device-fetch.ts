import { DeviceStart, HeaderMap } from "@velmora/protocol/device-start";
import { z } from "zod";
import { parseJson } from "../../loose-values.ts";
import type { LineChannel } from "../line-channel.ts";
import type { DeviceLinks } from "./device-links.ts";

const ResponseHead = z.object({ status: z.int().min(100).max(599), headers: HeaderMap });
type ResponseHead = z.infer<typeof ResponseHead>;

/** One line of the answer to a request that a device sends for the server. */
export const DeviceHttpLine = z.union([
  z.strictObject({ head: ResponseHead }),
  /** Base64. */
  z.strictObject({ chunk: z.string() }),
  /** The code is that of a network failure, such as `ECONNREFUSED`. */
  z.strictObject({ error: z.string(), code: z.string().max(64).optional() }),
]);
export type DeviceHttpLine = z.infer<typeof DeviceHttpLine>;

const WITHOUT_BODY: readonly number[] = [101, 103, 204, 205, 304];

/**
 * Sends requests from a person's computer, to the address that it lends under the id `target`.
 * Failures look like those of this process's own `fetch`: callers find the network's code in them.
 */
export function deviceFetch(
  links: Pick<DeviceLinks, "start">,
  userId: string,
  deviceId: string,
  target: string,
): typeof fetch {
  return async (input, init) => {
    const signal = init?.signal ?? (input instanceof Request ? input.signal : undefined);
    signal?.throwIfAborted();
    const request = new Request(input, { ...init, signal: null });
    let channel: LineChannel;
    try {
      const service = await httpStart(target, request);
      channel = await links.start(userId, deviceId, service, { signal });
    } catch (error) {
      signal?.throwIfAborted();
      throw fetchFailure(error);
    }
    return answerOf(channel, request.method, signal);
  };
}

async function httpStart(target: string, request: Request): Promise<DeviceStart> {
  const body = Buffer.from(await request.arrayBuffer()).toString("base64");
  const start = DeviceStart.safeParse({
    kind: "http",
    target,
    method: request.method.toUpperCase(),
    url: request.url,
    headers: Object.fromEntries(request.headers),
    ...(body && { body }),
  });
  // The device would drop such a request, and its caller wait for a quarter of an hour.
  if (!start.success) throw new Error("That request can’t be sent through a person’s computer.");
  return start.data;
}

function answerOf(
  channel: LineChannel,
  method: string,
  signal: AbortSignal | undefined,
): Promise<Response> {
  const answer = Promise.withResolvers<Response>();
  let body: ReadableStreamDefaultController<Uint8Array> | undefined;
  let isAnswered = false;
  let isEnded = false;

  /** Fails whatever the caller waits for now: the answer, or more of its body. */
  const end = (error?: unknown) => {
    if (isEnded) return;
    isEnded = true;
    signal?.removeEventListener("abort", abort);
    answer.reject(error ?? fetchFailure(new Error("The device closed the request.")));
    if (error === undefined) body?.close();
    else body?.error(error);
  };
  const abort = () => {
    end(signal?.reason);
    channel.kill();
  };
  const begin = ({ status, headers }: ResponseHead) => {
    if (isAnswered) return;
    isAnswered = true;
    const content = new ReadableStream<Uint8Array>({
      start: (controller) => {
        body = controller;
      },
      cancel: () => {
        body = undefined;
        channel.kill();
      },
    });
    const hasBody = method !== "HEAD" && !WITHOUT_BODY.includes(status);
    if (!hasBody) body = undefined;
    try {
      answer.resolve(new Response(hasBody ? content : null, { status, headers }));
    } catch (error) {
      end(fetchFailure(error));
      channel.kill();
    }
  };

  signal?.addEventListener("abort", abort, { once: true });
  channel.onLine((text) => {
    const line = DeviceHttpLine.safeParse(parseJson(text)).data;
    if (!line || isEnded) return;
    if ("head" in line) begin(line.head);
    else if ("chunk" in line) body?.enqueue(Buffer.from(line.chunk, "base64"));
    else end(fetchFailure(Object.assign(new Error(line.error), { code: line.code })));
  });
  void channel.closed.then(() => end());
  return answer.promise;
}

const fetchFailure = (cause: unknown) => new TypeError("fetch failed", { cause });
