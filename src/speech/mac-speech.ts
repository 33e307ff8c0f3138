import { existsSync } from "node:fs";
import type { Clock } from "@velmora/core/clock";
import { parseJson, rec, strings } from "@velmora/core/loose-values";
import type { SpeechAvailability, SpeechStart } from "@velmora/protocol/desktop-speech";
import { onPageLeft } from "../main/on-page-left.ts";
import type { AppWindow } from "../runtime/app-window.ts";
import type { RunProgram } from "../runtime/run-program.ts";
import { DictationRun } from "./dictation-run.ts";

const PROBE_MS = 10_000;
const MOST_AUDIO_BYTES = 64_000;
const UNAVAILABLE: SpeechAvailability = { available: false, locales: [] };

export interface MacSpeechOptions {
  /** Null where there is none. */
  readonly helper: string | null;
  readonly platform: string;
  readonly run: RunProgram;
  readonly clock: Pick<Clock, "sleep">;
}

/** Dictation by the Mac itself. Each run belongs to the window that started it, and ends with its page. */
export class MacSpeech {
  readonly #options: MacSpeechOptions;
  readonly #runs = new Map<number, { readonly run: DictationRun; readonly window: AppWindow }>();
  readonly #watched = new WeakSet<AppWindow>();
  #probe: Promise<SpeechAvailability> | undefined;
  #lastId = 0;

  constructor(options: MacSpeechOptions) {
    this.#options = options;
  }

  /** Whether this Mac can, and in which languages. It is asked once. */
  async available(): Promise<SpeechAvailability> {
    const { helper, platform } = this.#options;
    if (platform !== "darwin" || helper === null || !existsSync(helper)) return UNAVAILABLE;
    this.#probe ??= this.#askHelper(helper);
    return await this.#probe;
  }

  /** The language is a code of two or three letters, or "auto". */
  async start(window: AppWindow, language: string): Promise<SpeechStart> {
    const { helper } = this.#options;
    if (helper === null) {
      const message = "The Mac’s dictation helper is missing.";
      return { ok: false, code: "unavailable", message };
    }
    this.#watch(window);
    const run = new DictationRun(++this.#lastId, helper, language, (update) => {
      // A run that was stopped or cancelled has nothing more to say.
      if (this.#runs.has(run.id)) window.send("speech:update", update);
    });
    this.#runs.set(run.id, { run, window });
    const started = await run.started;
    if (!started.ok) this.cancel(window, run.id);
    return started;
  }

  audio(window: AppWindow, id: number, bytes: Uint8Array): void {
    if (bytes.length <= MOST_AUDIO_BYTES) this.#runOf(window, id)?.audio(bytes);
  }

  /** Answers the final text, which is empty for a run that isn't this window's. */
  async stop(window: AppWindow, id: number): Promise<string> {
    const run = this.#runOf(window, id);
    if (!run) return "";
    const text = await run.stop(this.#options.clock);
    this.#runs.delete(id);
    return text;
  }

  cancel(window: AppWindow, id: number): void {
    const run = this.#runOf(window, id);
    if (!run) return;
    this.#runs.delete(id);
    run.cancel();
  }

  /** For when the app quits. */
  closeAll(): void {
    for (const { run } of this.#runs.values()) run.cancel();
    this.#runs.clear();
  }

  #runOf(window: AppWindow, id: number): DictationRun | undefined {
    const found = this.#runs.get(id);
    return found?.window === window ? found.run : undefined;
  }

  #watch(window: AppWindow): void {
    if (this.#watched.has(window)) return;
    this.#watched.add(window);
    onPageLeft(window, () => {
      for (const id of [...this.#runs.keys()]) this.cancel(window, id);
    });
  }

  async #askHelper(helper: string): Promise<SpeechAvailability> {
    try {
      const answer = await this.#options.run(helper, ["--probe"], { timeoutMs: PROBE_MS });
      const { available, locales } = rec(parseJson(answer.stdout));
      return { available: available === true, locales: strings(locales) };
    } catch {
      return UNAVAILABLE;
    }
  }
}
