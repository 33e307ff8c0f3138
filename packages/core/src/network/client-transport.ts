import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { decode } from "../relay/messages/message-bytes.ts";

/** A file of 32 MB as text, and what goes with it. */
export const MAX_CLIENT_MESSAGE = 48 * 1024 * 1024;

/** For a client's WebSocket on a backend that serves several people. */
export const clientTransport = (socket: Parameters<typeof socketTransport>[0]) =>
  socketTransport(socket, {
    from: 1024 * 1024,
    read: (data) => decode({ bytes: data as Buffer, compressed: false }, MAX_CLIENT_MESSAGE),
  });
