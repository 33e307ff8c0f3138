/**
 * Gives a page in an ordinary browser what the desktop app gives its windows: real message ports to the
 * backend, and answers from `desktop-shell.ts`. What the shell would report by itself, a test does:
 *
 *     dispatchEvent(new CustomEvent("desktop:onMenu", { detail: "settings" }))
 */
import { BACKEND_PORT, type DesktopBridge, PORT_CLOSED } from "@velmora/protocol/desktop-bridge";
import { THIS_COMPUTER } from "./this-computer.ts";

const ask = async (operation: string, args: readonly unknown[]) => {
  const body = JSON.stringify({ operation, args });
  const answer = await (await fetch("stand/shell", { method: "POST", body })).json();
  if (answer.error) throw new Error(answer.error);
  return answer.value;
};

/** Begins to hear what the shell reports; returns the function that ends it. */
const hear = (name: string, handler: (detail: unknown) => void) => {
  const listener = (event: Event) => handler((event as CustomEvent).detail);
  addEventListener(`desktop:${name}`, listener);
  return () => removeEventListener(`desktop:${name}`, listener);
};

const isEvent = (name: string) => /^on[A-Z]/.test(name);

/** Its operations have the group's name in front. */
const group = (prefix: string) =>
  new Proxy(
    {},
    {
      get: (_, name: string) =>
        isEvent(name)
          ? (handler: (detail: unknown) => void) => hear(prefix + name, handler)
          : (...args: unknown[]) => ask(prefix + name, args),
    },
  );

function connect(): void {
  const { port1, port2 } = new MessageChannel();
  const socket = new WebSocket("api/ws");
  const waiting: unknown[] = [];
  const send = (message: unknown) => socket.send(JSON.stringify(message));
  port1.onmessage = ({ data }) => {
    if (socket.readyState === WebSocket.OPEN) send(data);
    else waiting.push(data);
  };
  socket.onopen = () => waiting.splice(0).forEach(send);
  socket.onmessage = ({ data }) => port1.postMessage(JSON.parse(data));
  socket.onclose = () => {
    port1.postMessage(PORT_CLOSED);
    port1.close();
  };
  postMessage({ type: BACKEND_PORT }, "*", [port2]);
}

const groups =
  "connection discovery session identities lock folders files updates system diagnostics reports keepAwake browser lending microphone speech browserExtension computer";

const fixed = {
  platform: "linux",
  device: THIS_COMPUTER,
  hourCycle: null,
  addresses: { blobs: "api/blobs/", sandboxed: "./" },
  connect,
  ...Object.fromEntries(groups.split(" ").map((name) => [name, group(`${name}.`)])),
};

const own = group("") as Record<string, unknown>;
const bridge = new Proxy(fixed, {
  get: (known: Record<string, unknown>, name: string) => known[name] ?? own[name],
}) as unknown as DesktopBridge;

Object.assign(globalThis, { velmoraDesktop: bridge });
