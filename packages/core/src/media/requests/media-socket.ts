/** Opens a WebSocket, and closes it when the signal fires. */
export type OpenSocket = (url: string, signal: AbortSignal) => Promise<MediaSocket>;

/**
 * A WebSocket whose messages wait until they are read, by one reader. Reading ends with the
 * connection, and fails when that broke.
 */
export interface MediaSocket extends AsyncIterable<string | Uint8Array> {
  send(text: string): void;
  close(): void;
}
