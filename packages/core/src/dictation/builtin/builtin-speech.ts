/*
 * Installs the speech model, loads it into a thread and shares that thread among all dictations.
 * `open` first waits for `prepare`, which joins a running installation or starts one, then takes
 * the loaded thread or loads a new one. When the thread reports that it is idle, a timer starts,
 * and at its end the thread is stopped if it is still idle. States go through `#changed`, which
 * also tells the listeners.
 */
import { availableParallelism } from "node:os";
import { join } from "node:path";
import type { BuiltinSpeechState } from "@velmora/protocol/dictation";
import { after } from "../../after.ts";
import { type Clock, systemClock } from "../../clock.ts";
import { Listeners } from "../../listeners.ts";
import { messageOf } from "../../message-of.ts";
import type { BuiltinModel } from "../dictation-service.ts";
import type { SpeechEngine, SpeechEvents } from "../speech-engine.ts";
import {
  forgetRuntime,
  install,
  installed,
  installPaths,
  type SpeechPaths,
  type SpeechPlace,
  unsupported,
} from "./install-speech.ts";
import {
  isSupported,
  SPEECH_DOWNLOADS,
  speechDownloadBytes,
  speechPlatform,
} from "./speech-downloads.ts";
import { speechLanguage } from "./speech-languages.ts";
import { SpeechLoadError, SpeechThread } from "./speech-thread.ts";

/**
 * Without a platform and downloads, the constructor takes those for this computer.
 */
export interface BuiltinSpeechOptions extends Partial<Omit<SpeechPlace, "dir">> {
  readonly dir: string;
  readonly log: (message: string) => void;
  readonly fetch?: typeof fetch;
  /** How long the model stays loaded without a dictation. */
  readonly idleMs?: number;
  readonly clock?: Pick<Clock, "now" | "sleep">;
}

const IDLE_MS = 15 * 60_000;
/**
 * The least time between two reports of a download's progress.
 */
const PROGRESS_MS = 500;

/** The speech model that runs on this computer. It is downloaded when it is first needed. */
export class BuiltinSpeech implements BuiltinModel {
  readonly label: string;
  readonly #options: BuiltinSpeechOptions;
  readonly #clock: Pick<Clock, "now" | "sleep">;
  readonly #place: SpeechPlace;
  /** What a download takes. */
  readonly #bytes: number;
  readonly #changes = new Listeners<void>();
  #state: BuiltinSpeechState;
  /**
   * Set only while an installation runs.
   */
  #installing: Promise<SpeechPaths> | undefined;
  /**
   * Holds the promise rather than the thread, so dictations that open during the load wait for the
   * same one.
   */
  #thread: Promise<SpeechThread> | undefined;
  /**
   * Does nothing until a timer is set, so it can be called at any time.
   */
  #stopIdle = () => {};

  constructor(options: BuiltinSpeechOptions) {
    const { dir, platform = speechPlatform(), downloads = SPEECH_DOWNLOADS } = options;
    this.#options = options;
    this.#clock = options.clock ?? systemClock;
    this.#place = { dir, platform, downloads };
    this.#bytes = speechDownloadBytes(downloads, platform);
    this.label = downloads.model.label;
    this.#state = { state: "unsupported" };
    if (isSupported(downloads, platform)) {
      this.#state = { state: "missing", bytes: this.#bytes };
      // Not awaited: the state says "missing" until the files are found.
      void this.#lookForInstallation();
    }
  }

  state(): BuiltinSpeechState {
    return this.#state;
  }

  onState(listener: () => void): () => void {
    return this.#changes.add(listener);
  }

  /** Makes sure that the model is there. Whoever asks meanwhile waits for the same download. */
  prepare(): Promise<SpeechPaths> {
    // Cleared after success and failure alike, so a failed download can be tried again with the
    // next call.
    this.#installing ??= this.#install().finally(() => {
      this.#installing = undefined;
    });
    return this.#installing;
  }

  async open(language: string | undefined, events: SpeechEvents): Promise<SpeechEngine> {
    const paths = await this.prepare();
    // The timer has to stop before the thread is taken, or it could unload the model while this
    // dictation opens.
    this.#stopIdle();
    this.#thread ??= this.#load(paths);
    const thread = await this.#thread;
    // Without a language, `speechLanguage` is not asked and the thread gets the value as it is.
    return thread.open(language && speechLanguage(language), events);
  }

  async dispose(): Promise<void> {
    this.#stopIdle();
    await this.#unload();
  }

  #changed(state: BuiltinSpeechState): void {
    this.#state = state;
    this.#changes.tell();
  }

  async #lookForInstallation(): Promise<void> {
    const isThere = await installed(this.#place);
    // A download may have begun during the wait, so only "missing" may still be replaced.
    if (isThere && this.#state.state === "missing") this.#changed({ state: "ready" });
  }

  async #install(): Promise<SpeechPaths> {
    const { platform, downloads } = this.#place;
    const { log, fetch = globalThis.fetch } = this.#options;
    // The promise rejects, but the state stays "unsupported" and doesn't become "failed".
    if (!isSupported(downloads, platform)) throw new Error(unsupported(platform));
    if (await installed(this.#place)) {
      // Each dictation comes through here, so listeners are told only if this is news.
      if (this.#state.state !== "ready") this.#changed({ state: "ready" });
      return installPaths(this.#place);
    }
    this.#changed({ state: "downloading", received: 0, total: this.#bytes });
    log(`dictation: downloading ${this.label} (${Math.round(this.#bytes / 1e6)} MB)`);
    let toldAt = 0;
    try {
      const paths = await install(this.#place, {
        fetch,
        onProgress: ({ received, total }) => {
          const now = this.#clock.now();
          // Reports at 1000, 1200 and 1500 ms tell the first and the last, as 1200 comes too soon
          // after 1000. The one that completes the total is told in any case.
          if (received < total && now - toldAt < PROGRESS_MS) return;
          toldAt = now;
          this.#changed({ state: "downloading", received, total });
        },
      });
      this.#changed({ state: "ready" });
      log("dictation: the speech model is ready");
      return paths;
    } catch (error) {
      const message = messageOf(error);
      this.#changed({ state: "failed", error: message, bytes: this.#bytes });
      log(`dictation: the speech model couldn’t be downloaded: ${message}`);
      // Thrown on so that whoever waits in `prepare` or `open` learns of it too.
      throw error;
    }
  }

  #load({ runtime, model }: SpeechPaths): Promise<SpeechThread> {
    const forget = () => {
      // A thread can end after another has taken its place, and must not clear its successor.
      if (this.#thread === loading) this.#thread = undefined;
    };
    // Uses half of the available cores, but at least 1 and at most 4: 1 core gives 1 thread, 6
    // give 3 and 16 give 4.
    const thread = new SpeechThread(
      {
        nativeModule: join(runtime, this.#place.downloads.runtime.nativeModule),
        model,
        threads: Math.min(Math.max(Math.floor(availableParallelism() / 2), 1), 4),
      },
      { onIdle: () => this.#idle(thread), onEnd: forget },
    );
    const loading = thread.loaded().then(() => thread);
    // This handles the failure only for the bookkeeping; `open` still gets the rejection from the
    // returned promise. Errors other than a `SpeechLoadError` just clear the thread and leave the
    // installation alone.
    loading.catch((error) => {
      forget();
      if (error instanceof SpeechLoadError) void this.#loadFailed(error.message);
    });
    return loading;
  }

  /** Most likely the runtime doesn't suit this computer, or its files are damaged. */
  async #loadFailed(message: string): Promise<void> {
    this.#options.log(`dictation: ${message}`);
    // The runtime is removed before the state changes, so whoever tries again on "failed" gets a
    // new one. If it can't be removed, that is logged and the state is still told.
    try {
      await forgetRuntime(this.#place);
    } catch (error) {
      this.#options.log(`dictation: the speech runtime couldn’t be removed: ${messageOf(error)}`);
    }
    this.#changed({ state: "failed", error: message, bytes: this.#bytes });
  }

  #idle(thread: SpeechThread): void {
    // Ends the former timer, so at most one is running and the idle time starts anew.
    this.#stopIdle();
    this.#stopIdle = after(this.#clock, this.#options.idleMs ?? IDLE_MS, () => {
      // Looks again when the time is up, as a dictation may be using the thread by then.
      if (thread.isIdle) void this.#unload();
    });
  }

  async #unload(): Promise<void> {
    const loading = this.#thread;
    // Cleared before the first wait, so a dictation that opens meanwhile loads a new thread
    // instead of getting the one that is about to stop.
    this.#thread = undefined;
    // A load that failed leaves nothing to stop, and its error has already been dealt with in
    // `#load`.
    const thread = await loading?.catch(() => undefined);
    await thread?.stop();
  }
}
