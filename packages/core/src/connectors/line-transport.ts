import {
  deserializeMessage,
  type JSONRPCMessage,
  SdkError,
  SdkErrorCode,
  serializeMessage,
  type Transport,
} from "@modelcontextprotocol/client";
import type { LineChannel } from "../workspaces/line-channel.ts";
import { FLOODED, FloodWatch } from "./flood-watch.ts";

/** Speaks with a tool server over a channel, one message a line. */
export class LineTransport implements Transport {
  onmessage?: (message: JSONRPCMessage) => void;
  onerror?: (error: Error) => void;
  onclose?: () => void;
  /**
   * By these two the client knows the standard streams of a program. Such a server may never answer
   * the newer protocol's first request, and is then spoken to in the older way.
   */
  readonly stderr = undefined;
  readonly pid = undefined;
  /** Why the program was ended. */
  failure: string | undefined;
  readonly #channel: LineChannel;
  readonly #watch = new FloodWatch();
  #ended = false;

  constructor(channel: LineChannel) {
    this.#channel = channel;
  }

  async start(): Promise<void> {
    this.#channel.onLine((line) => this.#receive(line));
    void this.#channel.closed.then(() => this.#end());
  }

  async send(message: JSONRPCMessage): Promise<void> {
    if (this.#ended) throw new SdkError(SdkErrorCode.ConnectionClosed, "The connection closed.");
    this.#channel.send(serializeMessage(message).trimEnd());
  }

  async close(): Promise<void> {
    this.#channel.kill();
    this.#end();
  }

  #receive(line: string): void {
    if (this.#ended) return;
    if (this.#watch.isFlooded(1)) {
      this.failure = FLOODED;
      this.#channel.kill();
      this.#end();
      return;
    }
    let message: JSONRPCMessage;
    try {
      message = deserializeMessage(line);
    } catch (error) {
      this.onerror?.(error instanceof Error ? error : new Error(String(error)));
      return;
    }
    this.onmessage?.(message);
  }

  #end(): void {
    if (this.#ended) return;
    this.#ended = true;
    this.onclose?.();
  }
}

/** Whether a program ended because it was asked for the newer protocol. */
export function endedOnProbe(failure: unknown): boolean {
  return (
    failure instanceof SdkError &&
    failure.code === SdkErrorCode.EraNegotiationFailed &&
    failure.message.includes("closed during the server/discover probe")
  );
}
