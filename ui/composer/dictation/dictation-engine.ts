/*
 * Carries one dictation at a time from the microphone through a transport to words in a store.
 * `start()` makes a run, opens the microphone and then starts the transport; sound is queued in
 * the run until the transport gives it an id, and updates that come too early are kept aside. Runs
 * end through `#finish`, which marks them `over`, and code resuming after an await checks that
 * mark before touching shared state. `connect()` has to be called for updates to arrive. A missing
 * backend model ends the run and is followed separately through `gettingReady`.
 */
import type { BuiltinSpeechState, DictationStatus } from "@velmora/protocol/dictation";
import { createStore } from "zustand/vanilla";
import { errorCode } from "../../client/describe-error.ts";
import { type DictationProblem, dictationProblem } from "./dictation-problem.ts";
import {
  type DictationTransport,
  MAX_CHUNK_SAMPLES,
  MacSpeechUnavailable,
  MIN_CHUNK_SAMPLES,
  type TransportUpdate,
} from "./dictation-transport.ts";
import { createLevelMeter } from "./level-meter.ts";
import type { CaptureListeners, MicrophoneCapture } from "./microphone-capture.ts";
import { takePcm } from "./take-pcm.ts";

/** What somebody has to fetch before the first dictation. */
export interface GettingReady {
  readonly kind: "mac" | "backend";
  /** From 0 to 1; null while it isn't known. */
  readonly fraction: number | null;
  readonly received?: number | undefined;
  readonly total?: number | undefined;
}

export interface DictationState {
  readonly phase: "idle" | "starting" | "listening" | "finishing";
  /** All words so far. */
  readonly heard: string;
  readonly problem: DictationProblem | null;
  readonly gettingReady: GettingReady | null;
}

export interface DictationOptions {
  readonly language: string;
  readonly hints?: readonly string[];
  /** A dictation ended by itself, with these words. */
  readonly onEnded: (words: string) => void;
  /** The message box went away while somebody spoke these words. */
  readonly onLeft: (words: string) => void;
}

export interface DictationDeps {
  readonly backend: DictationTransport;
  readonly mac: DictationTransport | null;
  readonly prefersMac: () => Promise<boolean>;
  readonly allowMicrophone: () => Promise<void>;
  readonly capture: (listeners: CaptureListeners) => Promise<MicrophoneCapture>;
  /** The backend's own speech model. */
  readonly model: {
    prepare(): Promise<DictationStatus>;
    status(): Promise<DictationStatus>;
    onChange(listener: (status: DictationStatus) => void): () => void;
  };
}

const STOP_WAIT_MS = 5000;
const MODEL_POLL_MS = 3000;
const EARLY_UPDATES = 20;

const readyNews: DictationProblem = {
  message: "Dictation is ready. Click the microphone and speak.",
  tone: "info",
};

/** One attempt. Once it is over, nothing that still arrives for it changes anything. */
interface DictationRun {
  transport: DictationTransport;
  /** Null until the transport has started. */
  id: string | null;
  capture: MicrophoneCapture | null;
  /**
   * Number of the next chunk, counted from 0 for the whole run.
   */
  seq: number;
  pending: Int16Array<ArrayBuffer>[];
  heard: string;
  over: boolean;
  /** Whether it ever listened. */
  readonly ready: PromiseWithResolvers<boolean>;
  /** The final words, once somebody asked for them. */
  finalWords: Promise<string> | null;
  /** Ends the wait for them. */
  giveUp: (() => void) | null;
}

/** Turns speech into words for one message box. */
export class DictationEngine {
  readonly store = createStore<DictationState>(() => ({
    phase: "idle",
    heard: "",
    problem: null,
    gettingReady: null,
  }));
  readonly levels = createLevelMeter();
  readonly #options: () => DictationOptions;
  readonly #deps: DictationDeps;
  #run: DictationRun | null = null;
  /** What arrived before the run knew its id. */
  readonly #early = new Map<string, TransportUpdate>();
  #modelPoll: ReturnType<typeof setInterval> | undefined;

  /** The options are asked for whenever they matter, so that a change never restarts a run. */
  constructor(options: () => DictationOptions, deps: DictationDeps) {
    this.#options = options;
    this.#deps = deps;
  }

  /** Listens to the transports until the returned function ends everything. */
  connect(): () => void {
    const { backend, mac, model } = this.#deps;
    const stops = [backend, mac].map((transport) =>
      transport?.subscribe((update) => this.#updated(transport, update)),
    );
    stops.push(model.onChange(({ builtin }) => this.#modelChanged(builtin)));
    return () => {
      for (const stop of stops) stop?.();
      // Taken before `cancel()`, which lets go of the run and with it the words.
      const words = this.#run?.heard;
      this.cancel();
      if (words) this.#options().onLeft(words);
    };
  }

  /** Answers whether it listens. */
  async start(): Promise<boolean> {
    if (this.#run) return false;
    const run = newRun(this.#deps.backend);
    this.#run = run;
    this.#early.clear();
    this.levels.reset();
    this.store.setState({ phase: "starting", heard: "", problem: null });
    this.#gettingReady(null);
    try {
      if (this.#deps.mac && (await this.#deps.prefersMac())) run.transport = this.#deps.mac;
      // The run may have been cancelled during the wait; without this check the microphone would
      // be asked for after the end.
      if (run.over) return false;
      await this.#deps.allowMicrophone();
      const capture = await this.#deps.capture({
        onAudio: (samples) => this.#spoken(run, samples),
        onLevel: (level) => !run.over && this.levels.push(level),
        onEnded: () => void this.#disconnected(run),
      });
      run.capture = capture;
      // If the run ended while the microphone was opening, `#finish` found no capture to stop, so
      // it has to be stopped here or it would go on recording.
      if (run.over) capture.stop();
      else await this.#startTransport(run);
    } catch (error) {
      if (run.over) return false;
      if (errorCode(error) === "preparing") void this.#getModelReady(run);
      else this.#failed(run, dictationProblem(error));
    }
    // False too when the run has already ended again, for instance through an early update that
    // carried an error.
    return this.#run === run && run.id !== null;
  }

  /** Gives the final words. Asked again, it waits no longer for them. */
  async stop(): Promise<string> {
    const run = this.#run;
    if (!run) return "";
    // A second call ends the first one's wait and returns at once. The first call then wakes up,
    // cancels the transport and finishes the run.
    if (run.giveUp) {
      run.giveUp();
      return run.heard;
    }
    this.store.setState({ phase: "finishing" });
    const gaveUp = new Promise<null>((resolve) => {
      run.giveUp = () => resolve(null);
    });
    const timer = setTimeout(() => run.giveUp?.(), STOP_WAIT_MS);
    const words = await Promise.race([this.#finalWords(run), gaveUp]);
    clearTimeout(timer);
    // Null means the wait was given up, so the transport is still working and has to be told.
    // Without an id there is nothing to cancel yet; `#startTransport` does it when the late answer
    // comes.
    if (words === null && run.id !== null) run.transport.cancel(run.id);
    this.#finish(run);
    return words ?? run.heard;
  }

  /** Ends it and keeps nothing. */
  cancel(): void {
    this.#gettingReady(null);
    const run = this.#run;
    if (!run) return;
    this.#finish(run);
    if (run.id !== null) run.transport.cancel(run.id);
  }

  clearProblem(): void {
    this.store.setState({ problem: null });
  }

  async #startTransport(run: DictationRun): Promise<void> {
    const { language, hints = [] } = this.#options();
    let started: { readonly id: string };
    try {
      started = await run.transport.start(language, hints);
    } catch (error) {
      // Only this refusal leads to the backend, and only while the run lives. Other errors go up
      // to `start()`, which turns them into a problem or into fetching the model.
      if (run.over || !(error instanceof MacSpeechUnavailable)) throw error;
      // The Mac may not know the language: whoever speaks needn't care who writes it down.
      run.transport = this.#deps.backend;
      this.#gettingReady(null);
      return this.#startTransport(run);
    }
    // The answer came after the end: nobody else knows this id, so the transport's session is
    // cancelled here.
    if (run.over) return run.transport.cancel(started.id);
    run.id = started.id;
    this.#gettingReady(null);
    // Somebody may have asked to stop while the transport was starting; the phase then stays
    // "finishing".
    if (!run.finalWords) this.store.setState({ phase: "listening" });
    // The id is set by now, so the queued sound goes out first, and only then may `#askFinalWords`
    // go on to stop the transport.
    this.#send(run);
    run.ready.resolve(true);
    const early = this.#early.get(run.id);
    this.#early.clear();
    if (early) this.#apply(run, early);
  }

  #finish(run: DictationRun): void {
    // Makes a second call harmless, as when `stop()` gives up on a run that has failed meanwhile.
    // It also protects a newer run from being cleared.
    if (run.over) return;
    run.over = true;
    // Releases whoever waits in `#askFinalWords` for a start that won't come. Once the run has
    // listened, this changes nothing.
    run.ready.resolve(false);
    run.capture?.stop();
    this.#run = null;
    this.store.setState({ phase: "idle", heard: "" });
    this.levels.reset();
  }

  #failed(run: DictationRun, problem: DictationProblem): void {
    this.#gettingReady(null);
    this.#finish(run);
    this.store.setState({ problem });
    this.#options().onEnded(run.heard);
  }

  async #disconnected(run: DictationRun): Promise<void> {
    if (run.over) return;
    this.store.setState({ phase: "finishing" });
    const words = await this.#finalWords(run);
    // A `stop()` during the wait shares the same final words and may have finished the run
    // already; going on would hand them over twice.
    if (run.over) return;
    run.heard = words;
    this.#failed(run, { message: "The microphone was disconnected." });
  }

  #finalWords(run: DictationRun): Promise<string> {
    // Kept in the run so that the transport is asked to stop only once, however many callers want
    // the words.
    run.finalWords ??= this.#askFinalWords(run);
    return run.finalWords;
  }

  async #askFinalWords(run: DictationRun): Promise<string> {
    // A stop during the start waits here until the transport is ready, so that sound already
    // spoken is still sent.
    const hasListened = await run.ready.promise;
    if (!hasListened || run.over || run.id === null) return run.heard;
    run.capture?.stop();
    // Sends even a remainder below the minimum chunk size, which has to happen before the
    // transport is told to stop.
    this.#send(run, true);
    try {
      return await run.transport.stop(run.id);
    } catch (error) {
      if (!run.over) this.store.setState({ problem: dictationProblem(error) });
      return run.heard;
    }
  }

  #spoken(run: DictationRun, samples: Int16Array<ArrayBuffer>): void {
    // Once the final words are asked for, new sound is dropped; what was queued before still goes
    // out.
    if (run.over || run.finalWords) return;
    run.pending.push(samples);
    this.#send(run);
  }

  /**
   * Sends as many chunks as the queue allows: 20,000 waiting samples leave as 16,000 and 4,000,
   * numbered 0 and 1. Less than the minimum stays queued unless `all` is set. It doesn't wait for
   * an answer before the next chunk; a failed one ends the run through `#soundLost`.
   */
  #send(run: DictationRun, all = false): void {
    while (run.id !== null && !run.over) {
      const chunk = takePcm(run.pending, all ? 1 : MIN_CHUNK_SAMPLES, MAX_CHUNK_SAMPLES);
      if (!chunk) return;
      run.transport
        .audio(run.id, run.seq++, chunk)
        .catch((error: unknown) => this.#soundLost(run, error));
    }
  }

  #soundLost(run: DictationRun, error: unknown): void {
    if (run.over) return;
    // The transport no longer knows the id, so there is nothing to cancel and the message speaks
    // of the connection instead.
    const isForgotten = errorCode(error) === "not_found";
    if (!isForgotten && run.id !== null) run.transport.cancel(run.id);
    const message = "Dictation stopped: the connection to Velmora was interrupted.";
    this.#failed(run, isForgotten ? { message } : dictationProblem(error));
  }

  #updated(transport: DictationTransport, update: TransportUpdate): void {
    const run = this.#run;
    // After a move from the Mac to the backend, late updates from the Mac no longer match and are
    // ignored.
    if (run?.transport !== transport) return;
    if (run.id === update.id) this.#apply(run, update);
    else if (run.id !== null) return;
    else if (update.preparing !== undefined)
      this.#gettingReady({ kind: "mac", fraction: update.preparing });
    else this.#keepEarly(update);
  }

  /**
   * Keeps the latest update for each id, which is enough because its text holds all words so far.
   * A map lists its keys in the order they were first added, so the 21st id pushes out the first.
   */
  #keepEarly(update: TransportUpdate): void {
    this.#early.set(update.id, update);
    const [oldest] = this.#early.keys();
    if (this.#early.size > EARLY_UPDATES && oldest !== undefined) this.#early.delete(oldest);
  }

  /**
   * New text replaces the old instead of being added to it. It is stored before an error is
   * handled, so that `#failed` hands over the newest words.
   */
  #apply(run: DictationRun, { text, error }: TransportUpdate): void {
    if (text !== undefined) {
      run.heard = text;
      this.store.setState({ heard: text });
    }
    if (error) this.#failed(run, { message: error });
  }

  /** The backend lacks its speech model: the person speaks again when it is there. */
  async #getModelReady(run: DictationRun): Promise<void> {
    // The run ends before the download is shown, so the phase is idle and the microphone is off
    // while the model is fetched.
    this.#finish(run);
    this.#options().onEnded("");
    this.#gettingReady({ kind: "backend", fraction: null });
    try {
      const { builtin } = await this.#deps.model.prepare();
      if (builtin?.state === "downloading" || builtin?.state === "ready")
        this.#modelChanged(builtin);
    } catch (error) {
      this.#gettingReady(null);
      this.store.setState({ problem: dictationProblem(error) });
    }
  }

  #modelChanged(model: BuiltinSpeechState | undefined): void {
    // Model news counts only while somebody waits for the backend's model. The first "ready"
    // clears that state, so the same news from the poll and the listener is announced once.
    if (!model || this.store.getState().gettingReady?.kind !== "backend") return;
    const { state, received, total } = model;
    if (state === "downloading") {
      // Without a total, or with a total of 0, the fraction is unknown; 1 of 4 gives 0.25.
      const fraction = total ? (received ?? 0) / total : null;
      this.#gettingReady({ kind: "backend", fraction, received, total });
    } else {
      this.#gettingReady(null);
      this.store.setState({ problem: state === "ready" ? readyNews : downloadProblem(model) });
    }
  }

  /**
   * Ties the poll to the state: it runs while the backend's model is awaited and is cleared by any
   * other value. Each progress report comes through here too, and `??=` keeps the timer that
   * already runs.
   */
  #gettingReady(gettingReady: GettingReady | null): void {
    this.store.setState({ gettingReady });
    if (gettingReady?.kind !== "backend") {
      clearInterval(this.#modelPoll);
      this.#modelPoll = undefined;
      return;
    }
    this.#modelPoll ??= setInterval(() => {
      // A hidden page skips its turn. Where there is no document at all, the poll goes on.
      if (globalThis.document?.hidden) return;
      this.#deps.model.status().then(
        ({ builtin }) => this.#modelChanged(builtin),
        // The next one may answer.
        () => {},
      );
    }, MODEL_POLL_MS);
  }
}

function newRun(transport: DictationTransport): DictationRun {
  return {
    transport,
    id: null,
    capture: null,
    seq: 0,
    pending: [],
    heard: "",
    over: false,
    ready: Promise.withResolvers(),
    finalWords: null,
    giveUp: null,
  };
}

/**
 * Expects a state other than "downloading" or "ready", which `#modelChanged` handles before. Only
 * "failed" uses the model's own error text.
 */
function downloadProblem({ state, error }: BuiltinSpeechState): DictationProblem {
  const reason =
    state === "failed"
      ? (error ?? "unknown error")
      : state === "missing"
        ? "the download stopped"
        : "it doesn’t run here";
  return {
    message: `Dictation’s speech model couldn’t be downloaded: ${reason}. Click the microphone to try again.`,
  };
}
