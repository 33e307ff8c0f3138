/*
 * Runs one helper process per dictation and turns the JSON lines it prints into two promises and a
 * stream of updates. The start settles on "ready", on an earlier error or when the process is
 * gone; the final text settles on "final", on the time limit or on the process's close. Several
 * paths may resolve the same promise, and the first one counts. The three flags decide whether an
 * ending is told as a failed start, as an update or not at all.
 */
import { spawn } from "node:child_process";
import { after } from "@velmora/core/after";
import type { Clock } from "@velmora/core/clock";
import { LineSplitter } from "@velmora/core/line-splitter";
import { num, parseJson, rec, str } from "@velmora/core/loose-values";
import type { SpeechStart, SpeechUpdate } from "@velmora/protocol/desktop-speech";

const FINAL_MS = 6000;
const FAILED = "The Mac’s dictation failed.";

/** One dictation: a helper of its own, told and telling in lines of JSON. */
export class DictationRun {
  readonly id: number;
  readonly #tell: (update: SpeechUpdate) => void;
  readonly #program;
  readonly #start = Promise.withResolvers<SpeechStart>();
  readonly #final = Promise.withResolvers<string>();
  /**
   * Set by "ready" and never reset. From then on the start has settled, so failures go out as
   * updates.
   */
  #isListening = false;
  #isStopping = false;
  #hasEnded = false;
  /** The whole transcript so far. */
  #text = "";

  constructor(id: number, helper: string, language: string, tell: (update: SpeechUpdate) => void) {
    this.id = id;
    this.#tell = tell;
    this.#program = spawn(helper, { stdio: ["pipe", "pipe", "ignore"] });
    this.#program.on("error", () => {
      this.#startFailed("unavailable", "The Mac’s dictation helper couldn’t be started.");
    });
    // Not "exit": its last lines may still be on their way then.
    this.#program.on("close", () => this.#ended());
    // Writing to a helper that has ended raises an error here, which would be uncaught without a
    // listener. The process's own "close" tells of the ending.
    this.#program.stdin.on("error", () => {});
    const lines = new LineSplitter((line) => this.#heard(rec(parseJson(line))));
    // Decoding in the stream keeps a character whole when its bytes arrive in two pieces.
    this.#program.stdout.setEncoding("utf8").on("data", (text: string) => lines.push(text));
    this.#write({ type: "start", language });
  }

  /** Settles once it listens, or can't. */
  get started(): Promise<SpeechStart> {
    return this.#start.promise;
  }

  audio(bytes: Uint8Array): void {
    this.#write({ type: "audio", pcm: Buffer.from(bytes).toString("base64") });
  }

  /** Answers the final text, or what was heard until then when the helper takes too long. */
  async stop(clock: Pick<Clock, "sleep">): Promise<string> {
    if (this.#hasEnded) return this.#text;
    // A second call sends nothing more, but waits for the same final text.
    if (!this.#isStopping) this.#write({ type: "stop" });
    this.#isStopping = true;
    const giveUp = after(clock, FINAL_MS, () => this.#final.resolve(this.#text));
    const text = await this.#final.promise;
    giveUp();
    this.cancel();
    return text;
  }

  cancel(): void {
    // Set before the kill, so that the close it causes isn't told as an unexpected stop.
    this.#isStopping = true;
    if (!this.#hasEnded) this.#program.kill("SIGKILL");
  }

  #write(message: Readonly<Record<string, string>>): void {
    if (this.#program.stdin.writable) this.#program.stdin.write(`${JSON.stringify(message)}\n`);
  }

  #heard(message: Readonly<Record<string, unknown>>): void {
    const { id } = this;
    switch (message.type) {
      case "ready":
        this.#isListening = true;
        this.#start.resolve({ ok: true, id, locale: str(message.locale) ?? "" });
        break;
      case "preparing":
        this.#tell({ id, preparing: num(message.fraction) ?? 0 });
        break;
      case "text":
        // Each line replaces the transcript, so the helper must send all of it: "Hal", then
        // "Hallo".
        this.#text = str(message.text) ?? "";
        this.#tell({ id, text: this.#text });
        break;
      case "final":
        this.#final.resolve(str(message.text) ?? this.#text);
        break;
      case "error":
        this.#failed(str(message.code) ?? "failed", str(message.message) ?? FAILED);
    }
  }

  #failed(code: string, error: string): void {
    if (this.#isListening) this.#tell({ id: this.id, error, code });
    else this.#startFailed(code, error);
  }

  #startFailed(code: string, message: string): void {
    this.#start.resolve({ ok: false, code, message });
  }

  #ended(): void {
    this.#hasEnded = true;
    // Frees a waiting stop when the helper ends without a "final"; after one, this changes
    // nothing.
    this.#final.resolve(this.#text);
    if (!this.#isListening) {
      this.#startFailed("failed", "The Mac’s dictation stopped before it started.");
    } else if (!this.#isStopping) {
      this.#failed("failed", "The Mac’s speech recognition stopped unexpectedly.");
    }
  }
}
