import type { Writable } from "node:stream";
import type { RpcId, RpcResponse } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode, type RunnerEvents } from "@velmora/protocol/runner";

/** Longer lines don't pass every link to the client. */
const MAX_LINE_CHARS = 64 * 1024 * 1024;

/** Writes the messages to the client. */
export class Outbox {
  readonly #stream: Writable;

  constructor(stream: Writable) {
    this.#stream = stream;
    // Every terminal may wait for the client at the same time.
    stream.setMaxListeners(0);
  }

  notify<Event extends keyof RunnerEvents>(method: Event, params: RunnerEvents[Event]): void {
    this.#write(JSON.stringify({ jsonrpc: "2.0", method, params }));
  }

  answer(response: RpcResponse): void {
    const line = JSON.stringify(response);
    this.#write(line.length > MAX_LINE_CHARS ? tooLong(response.id) : line);
  }

  /** Calls back once the client has taken what was written; at once when nothing waits. */
  whenFree(callback: () => void): void {
    if (this.#stream.writableNeedDrain) this.#stream.once("drain", callback);
    else callback();
  }

  #write(line: string): void {
    this.#stream.write(`${line}\n`);
  }
}

const tooLong = (id: RpcId) =>
  JSON.stringify({
    jsonrpc: "2.0",
    id,
    error: { code: RunnerErrorCode.Internal, message: "The answer is too long to be sent" },
  });
