/*
 * Serves lent addresses straight from this process, as the channels a device would offer.
 * `checkLent` throws before anything is contacted; then `emitter` makes the channel, and the
 * events of the request or socket become JSON lines on it. The last line goes out before `end`
 * resolves `closed`, so a reader sees the outcome before the channel ends.
 */
import type { DeviceLending } from "@velmora/protocol/device-lending";
import type { DeviceSocketLine, DeviceStart } from "@velmora/protocol/device-start";
import { WebSocket } from "ws";
import { rec } from "../../loose-values.ts";
import { networkCode } from "../../network-code.ts";
import type { ChannelExit, LineChannel } from "../line-channel.ts";
import type { DeviceHttpLine } from "./device-fetch.ts";

/**
 * Picks the one member of `DeviceStart` with this kind.
 */
type Lent<Kind extends DeviceStart["kind"]> = Extract<DeviceStart, { kind: Kind }>;

/** For tests: sends a request from "the person's computer", which is this one. */
export function lentHttp(service: Lent<"http">, lending: DeviceLending): LineChannel {
  checkLent(service, lending);
  const stop = new AbortController();
  const { channel, emit, end } = emitter<DeviceHttpLine>({ kill: () => stop.abort() });
  const request = async () => {
    const { url, method, headers, body } = service;
    const { signal } = stop;
    // Redirects stay manual: a 302 comes back as a head with its own headers, and no second
    // address is contacted that `checkLent` hasn't seen.
    const response = await fetch(url, {
      method,
      headers,
      signal,
      redirect: "manual",
      ...(body !== undefined && { body: Buffer.from(body, "base64") }),
    });
    const { status } = response;
    emit({ head: { status, headers: Object.fromEntries(response.headers) } });
    // A response without a body yields no chunks, only its head.
    for await (const piece of response.body ?? []) {
      emit({ chunk: Buffer.from(piece).toString("base64") });
    }
  };
  request()
    .catch((error: Error) => {
      const code = networkCode(error);
      // After a kill the failure is just the abort itself, so nothing is reported.
      if (!stop.signal.aborted) emit({ error: error.message, ...(code && { code }) });
    })
    .finally(end);
  return channel;
}

/** For tests: holds a WebSocket to an address that the person lends. */
export function lentSocket(service: Lent<"ws">, lending: DeviceLending): LineChannel {
  checkLent(service, lending);
  const socket = new WebSocket(service.url, { headers: service.headers });
  const { channel, emit, end } = emitter<DeviceSocketLine>({
    kill: () => socket.terminate(),
    // The server sends `{"text":"hi"}` as a line; only hi goes to the socket.
    send: (line) => socket.send(String(rec(JSON.parse(line)).text)),
  });
  // Held back until `close`, which follows an error, so the reader gets one final line: either the
  // error or a plain close.
  let error: string | undefined;
  socket.on("open", () => emit({ open: true }));
  socket.on("message", (data: Buffer, isBinary) =>
    emit(isBinary ? { binary: data.toString("base64") } : { text: data.toString() }),
  );
  socket.on("error", () => {
    error = `The connection to ${new URL(service.url).host} failed.`;
  });
  socket.on("close", () => {
    emit(error === undefined ? { close: true } : { error });
    end();
  });
  return channel;
}

function checkLent({ target, url }: Lent<"http"> | Lent<"ws">, { http }: DeviceLending): void {
  const base = http.find(({ id }) => id === target)?.baseUrl.replace(/\/*$/, "");
  // Lent addresses are written as http, so ws becomes http and wss becomes https before comparing.
  const wanted = url.replace(/^ws/, "http");
  if (base === undefined || !(wanted === base || wanted.startsWith(`${base}/`))) {
    throw new Error("Laptop doesn't lend that address.");
  }
}

function emitter<Line>({ kill, send }: { kill: () => void; send?: (line: string) => void }) {
  const closed = Promise.withResolvers<ChannelExit>();
  // Lines emitted before a handler is set go nowhere, so it has to be set before the first event
  // arrives.
  let onLine = (_line: string) => {};
  const end = () => closed.resolve({ code: null, signal: null });
  const channel: LineChannel = {
    send: send ?? (() => {}),
    onLine: (handler) => {
      onLine = handler;
    },
    closed: closed.promise,
    kill: () => {
      kill();
      // Closes the channel without waiting for the work to stop; a later `end` changes nothing, as
      // a promise resolves once.
      end();
    },
  };
  return { channel, emit: (line: Line) => onLine(JSON.stringify(line)), end };
}
