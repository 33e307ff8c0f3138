/*
 * Plays the device's side of a channel: `say` delivers values as JSON lines, while `sent` and
 * `isKilled` record what the code under test did.
 */
import type { ChannelExit, LineChannel } from "../line-channel.ts";

/** For tests: a channel whose other end says what the test tells it to. */
export class ScriptedChannel implements LineChannel {
  readonly #closed = Promise.withResolvers<ChannelExit>();
  readonly closed = this.#closed.promise;
  readonly sent: string[] = [];
  isKilled = false;
  #early: string[] = [];
  #onLine: ((line: string) => void) | null = null;

  say(...lines: unknown[]): void {
    for (const line of lines.map((value) => JSON.stringify(value))) {
      if (this.#onLine) this.#onLine(line);
      else this.#early.push(line);
    }
  }

  end(): void {
    this.#closed.resolve({ code: null, signal: null });
  }

  send(line: string): void {
    this.sent.push(line);
  }

  onLine(handler: (line: string) => void): void {
    this.#onLine = handler;
    // Hands over in order what was said before there was a handler, so a test may speak first.
    for (const line of this.#early) handler(line);
  }

  kill(): void {
    this.isKilled = true;
    this.end();
  }
}
