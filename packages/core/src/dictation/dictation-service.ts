/*
 * Leads each dictation from its start to its end. A start picks a model, registers a session and
 * opens an engine; sound then goes through the session to the engine, whose text comes back
 * through events. A stop waits for the last words, while a drop aborts the engine, and both take
 * the session out of the shared map. Since a session can end during any wait, code that goes on
 * afterwards must check that it still stands.
 */
import {
  type BuiltinSpeechState,
  DICTATION_CHUNK_MAX_BYTES,
  DICTATION_MAX_MS,
  type DictationStart,
  type DictationStatus,
  type DictationUpdate,
} from "@velmora/protocol/dictation";
import { messageOf } from "../message-of.ts";
import { speechLanguage } from "./builtin/speech-languages.ts";
import {
  BUILTIN_SOURCE,
  type DictationChoice,
  type DictationProviders,
  dictationChoices,
  pickDictation,
} from "./dictation-choices.ts";
import { DictationError } from "./dictation-error.ts";
import { DictationSession } from "./dictation-session.ts";
import { type EngineDeps, openEngine } from "./open-engine.ts";
import type { SpeechEngine, SpeechEvents } from "./speech-engine.ts";

/** The speech model on this backend's own machine. */
export interface BuiltinModel {
  readonly label: string;
  state(): BuiltinSpeechState;
  /** Installs it where it is missing. */
  prepare(): Promise<unknown>;
  /**
   * An undefined language stands for "auto".
   */
  open(language: string | undefined, events: SpeechEvents): Promise<SpeechEngine>;
}

export interface DictationDeps extends EngineDeps {
  /** Null where it is left out. */
  readonly builtin: BuiltinModel | null;
  /** Shown as the provider of that model. */
  readonly builtinWhere?: string;
  /**
   * Called anew wherever settings matter, so a change counts from the next call on, while a
   * running dictation keeps its engine.
   */
  readonly settings: () => Omit<DictationProviders, "builtin"> & {
    readonly enabled: boolean;
    /** The id of the source that an admin chose. */
    readonly source?: string | undefined;
  };
  readonly limits?: { readonly maxMs: number; readonly idleMs: number };
  readonly log: (message: string) => void;
}

/** At once, in different windows. */
const PER_PERSON = 4;
const IDLE_MS = 20_000;
const MS_PER_MINUTE = 60_000;

/** Turns what people say into text. Each dictation belongs to the connection that began it. */
export class DictationService {
  readonly #deps: DictationDeps;
  readonly #maxMs: number;
  readonly #idleMs: number;
  /**
   * By session id. A session counts as current for as long as it is in here.
   */
  readonly #sessions = new Map<string, DictationSession>();

  constructor(deps: DictationDeps) {
    this.#deps = deps;
    this.#maxMs = deps.limits?.maxMs ?? DICTATION_MAX_MS;
    this.#idleMs = deps.limits?.idleMs ?? IDLE_MS;
  }

  choices(): DictationChoice[] {
    const { builtin, builtinWhere: provider = "Velmora", settings } = this.#deps;
    // A missing model is still offered, because starting with it sets off its installation. Only
    // an unsupported one is left out.
    const isOffered = builtin && builtin.state().state !== "unsupported";
    const { text, media } = settings();
    return dictationChoices({
      text,
      media,
      builtin: isOffered ? { label: builtin.label, provider } : null,
    });
  }

  status(admin: boolean): DictationStatus {
    // The chosen id is shown as it was saved, even when it is no longer offered and another source
    // is in use.
    const { enabled, source: chosen = null } = this.#deps.settings();
    const builtin = this.#deps.builtin?.state();
    return {
      enabled,
      source: this.#picked()?.source ?? null,
      sources: admin ? this.choices().map(({ source }) => source) : [],
      chosen: admin ? chosen : null,
      ...(builtin && { builtin }),
    };
  }

  /** Gets the model that comes with Velmora, for an admin or where people dictate with it. */
  prepare(admin: boolean): DictationStatus {
    // Doesn't wait for the installation: the status returned is the one right after asking for it.
    if (admin || this.#picked()?.dialect === "builtin") this.#prepareBuiltin();
    return this.status(admin);
  }

  async start(
    owner: object,
    userId: string,
    { language, hints = [] }: DictationStart,
    send: (update: DictationUpdate) => void,
  ): Promise<{ id: string; live: boolean }> {
    // Comes first, so that a start which finds no model throws before it ends the dictation that
    // the window already has.
    const choice = this.#choiceFor(language);
    // Has to happen before the count: with four windows busy, a new start in one of them then
    // finds three others and may go on.
    for (const other of this.#of(owner)) {
      this.#endWith(other, "Dictation went on in another message box.");
    }
    const others = [...this.#sessions.values()].filter((each) => each.userId === userId);
    if (others.length >= PER_PERSON) {
      throw new DictationError("too_many", "You are dictating in too many windows at once.");
    }
    // Registered at once, so that sound which comes while the engine opens isn't lost.
    const session = new DictationSession({ owner, userId, clock: this.#deps.clock, send });
    // Nothing is awaited between the count and this line, so two starts at once can't both take
    // the last free place.
    this.#sessions.set(session.id, session);
    const engine = await this.#open(session, choice, {
      language: language === "auto" ? undefined : language,
      hints: hints.map((hint) => hint.trim()).filter(Boolean),
    });
    // A stop, a cancel or a newer start may have removed the session during the wait. It had no
    // engine to abort at that time, so the one just opened is aborted here.
    if (!this.#isCurrent(session)) {
      engine.abort();
      throw new DictationError("not_found", "That dictation was stopped.");
    }
    session.opened(engine);
    // Begins the wait even if no sound has come yet; otherwise a microphone that never sends
    // anything would go unnoticed until the length limit.
    this.#limitSilence(session);
    // Counts from the open engine on, so a slow opening takes nothing from the person's time.
    session.limitLength(this.#maxMs, () => void this.#stopAtLimit(session));
    const { label, provider, live } = choice.source;
    this.#deps.log(`dictation started (${label} via ${provider})`);
    return { id: session.id, live };
  }

  audio(owner: object, id: string, seq: number, pcm: Buffer): void {
    const session = this.#find(owner, id);
    // Pieces may still be on their way when somebody stops, so they are passed over rather than
    // refused.
    if (session.isStopping) return;
    // Refuses just this piece, before its number is noted: the dictation goes on, and the same
    // number can be sent again.
    if (pcm.length > DICTATION_CHUNK_MAX_BYTES || pcm.length % 2 !== 0) {
      throw new DictationError("not_found", "That isn’t audio dictation can take.");
    }
    const outcome = session.hear(seq, pcm);
    if (outcome === "lost") {
      this.#endWith(session, "Sound from the microphone got lost on the way.");
    } else if (outcome === "taken") {
      // Other outcomes leave the wait as it is, so repeating an old piece doesn't keep a dictation
      // alive.
      this.#limitSilence(session);
    }
  }

  /** Answers everything that was said. */
  async stop(owner: object, id: string): Promise<{ text: string }> {
    return { text: await this.#finish(this.#find(owner, id)) };
  }

  cancel(owner: object, id: string): void {
    // Unlike stop, this takes an unknown or ended id without an error, and the owner is sent
    // nothing.
    const session = this.#sessions.get(id);
    if (session?.owner === owner) this.#drop(session);
  }

  /** The owner is gone, or no longer the person that it was. */
  dropAll(owner: object): void {
    for (const session of this.#of(owner)) this.#drop(session);
  }

  dispose(): void {
    for (const session of [...this.#sessions.values()]) this.#drop(session);
  }

  #picked(): DictationChoice | undefined {
    const { enabled, source } = this.#deps.settings();
    return enabled ? pickDictation(this.choices(), source) : undefined;
  }

  #choiceFor(language: string): DictationChoice {
    const { enabled, source } = this.#deps.settings();
    if (!enabled) throw new DictationError("unavailable", TURNED_OFF);
    const choices = this.choices();
    const picked = pickDictation(choices, source);
    if (!picked) throw new DictationError("unavailable", NO_SERVICE);
    const isForeign = language !== "auto" && speechLanguage(language) === undefined;
    // Only a built-in model that nobody chose gives way to the language. Without a source, "el"
    // goes to the first other service; with the source "builtin", or with no other service, it
    // stays.
    if (picked.dialect !== "builtin" || source !== undefined || !isForeign) return picked;
    return choices.find(({ dialect }) => dialect !== "builtin") ?? picked;
  }

  async #open(
    session: DictationSession,
    choice: DictationChoice,
    { language, hints }: { language: string | undefined; hints: readonly string[] },
  ): Promise<SpeechEngine> {
    const events: SpeechEvents = {
      // Replaces the text, as engines report all of it each time. A session that is stopping is
      // still current, so late words go out as updates too, until the stop is through.
      onText: (text) => {
        session.text = text;
        if (this.#isCurrent(session)) session.send();
      },
      // An error during the opening ends the session as well; start then finds it gone and aborts
      // the engine.
      onError: (message) => this.#endWith(session, message),
    };
    const { builtin } = this.#deps;
    if (choice.source.id === BUILTIN_SOURCE && builtin?.state().state !== "ready") {
      // Without this, the refused start would go on taking one of the person's places.
      this.#drop(session);
      this.#prepareBuiltin();
      throw new DictationError(
        "preparing",
        "Dictation is getting ready: its speech model is being downloaded.",
      );
    }
    try {
      return builtin && choice.source.id === BUILTIN_SOURCE
        ? await builtin.open(language, events)
        : await openEngine(choice, { language, hints, ...events }, this.#deps);
    } catch (error) {
      this.#drop(session);
      const message = messageOf(error) || "The speech-to-text service couldn’t be reached.";
      throw new DictationError("unavailable", message);
    }
  }

  /** In the background: its state tells how it gets on. */
  #prepareBuiltin(): void {
    // Nobody awaits this promise, and an unhandled rejection can end a Node process.
    this.#deps.builtin?.prepare().catch(() => {});
  }

  #limitSilence(session: DictationSession): void {
    session.limitSilence(this.#idleMs, () =>
      this.#endWith(session, "The microphone stopped sending sound."),
    );
  }

  async #stopAtLimit(session: DictationSession): Promise<void> {
    // 600,000 ms give "10 minutes"; other limits are rounded to whole minutes.
    let ending = `Dictation stops after ${Math.round(this.#maxMs / MS_PER_MINUTE)} minutes.`;
    try {
      // Takes the session out of the map whatever happens, so #isCurrent can't tell afterwards
      // whether the owner is still there. That is why isDropped is asked below.
      await this.#finish(session);
    } catch (error) {
      // The engine's own error takes the place of the sentence about the limit, and the words so
      // far are still sent with it.
      ending = messageOf(error) || ending;
    }
    // Whoever signed out meanwhile left the window to somebody else.
    if (!session.isDropped) session.send(ending);
  }

  async #finish(session: DictationSession): Promise<string> {
    try {
      // The await matters: without it, the session would be removed before the last words are in,
      // and updates on the way to them wouldn't be sent.
      return await session.finish();
    } finally {
      this.#sessions.delete(session.id);
    }
  }

  /** Tells the owner why, with the words so far. */
  #endWith(session: DictationSession, reason: string): void {
    // Must come before the drop, which makes the session no longer current. A second reason for
    // the same session finds it gone and isn't sent.
    if (this.#isCurrent(session)) session.send(reason);
    this.#drop(session);
  }

  #drop(session: DictationSession): void {
    session.drop();
    this.#sessions.delete(session.id);
  }

  #isCurrent(session: DictationSession): boolean {
    return this.#sessions.has(session.id);
  }

  #find(owner: object, id: string): DictationSession {
    const session = this.#sessions.get(id);
    // Another owner's id gets the same answer as one that doesn't exist.
    if (session?.owner === owner) return session;
    throw new DictationError("not_found", "That dictation has ended.");
  }

  #of(owner: object): DictationSession[] {
    return [...this.#sessions.values()].filter((session) => session.owner === owner);
  }
}

/**
 * Both sentences may stand below the class, since they are read only when a method runs, after the
 * module has loaded.
 */
const TURNED_OFF =
  "Dictation is turned off on this server. An admin can turn it on in Settings › General › Dictation.";
const NO_SERVICE =
  "Dictation needs a speech-to-text service. An admin adds one in Settings › Providers or Media: Mistral, OpenAI, Groq, ElevenLabs or Deepgram, or a local Whisper server.";
