import { BACKEND_PORT, PORT_CLOSED } from "@velmora/protocol/desktop-bridge";
import type { ShellLine } from "./shell-line.ts";

/**
 * Hands the page its ports to the backend, each carried by a socket of its own. Returns what asks
 * for the next one.
 */
export function backendPorts(shell: ShellLine): () => void {
  let awaited = 0;
  shell.listen("backend-port", (address: string) => {
    // Meant for the page that was here before.
    if (awaited === 0) return;
    awaited -= 1;
    const { port1, port2 } = new MessageChannel();
    join(new WebSocket(address), port1);
    window.postMessage({ type: BACKEND_PORT }, location.origin, [port2]);
  });
  return () => {
    awaited += 1;
    shell.tell("connect-backend");
  };
}

function join(socket: WebSocket, port: MessagePort): void {
  const early: string[] = [];
  socket.onopen = () => {
    for (const text of early.splice(0)) socket.send(text);
  };
  socket.onmessage = ({ data }) => port.postMessage(JSON.parse(data));
  // The page then asks for another one.
  socket.onclose = () => {
    port.postMessage(PORT_CLOSED);
    port.close();
  };
  port.onmessage = ({ data }) => {
    const text = JSON.stringify(data);
    if (socket.readyState === WebSocket.CONNECTING) early.push(text);
    else socket.send(text);
  };
  port.addEventListener("close", () => socket.close());
}
