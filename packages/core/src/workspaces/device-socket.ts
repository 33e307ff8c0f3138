import type { ServerToDevice } from "@velmora/protocol/device-link";

/** A device's open connection, as whoever hosts the server's sockets gives it. */
export interface DeviceSocket {
  send(frame: ServerToDevice): void;
  close(): void;
  /** All that the connection has received so far, also of a message that is still arriving. */
  receivedBytes(): number;
}

/** What the socket's host calls back. */
export interface AttachedDevice {
  /** With the text of each message. */
  receive(message: string): void;
  closed(): void;
}
