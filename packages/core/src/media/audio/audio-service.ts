/*
 * Turns a request for speech, music or a sound effect into a stored sound and a text answer for
 * the calling model. The subject is checked, a model is picked from those the session can use, the
 * wish is fitted to that model and a place under the limits is reserved; then the sound is made,
 * stored and recorded as usage. The order matters, since each early step can refuse before
 * anything is reserved. Settings are fetched through a function at each use and never kept, so a
 * change counts from the next read.
 */
import type { AudioKind, ImageModelInfo, ImageProviderDraft } from "@velmora/protocol/images";
import { TELL_THE_PERSON } from "@velmora/protocol/tool-texts";
import { type Clock, systemClock } from "../../clock.ts";
import type { ToolCallContext, ToolOutput } from "../../tools/agent-tool.ts";
import type { GenerateAudioInput } from "../../tools/generate-media/generate-audio-tool.ts";
import { answerFailures } from "../making/answer-failures.ts";
import { chosenFirst, namedModel } from "../making/choose-model.ts";
import { ImageCallError } from "../making/image-call-error.ts";
import { makeOne } from "../making/make-one.ts";
import type { MediaDeps, MediaSession, MediaUse } from "../making/maker-deps.ts";
import { MediaLimits } from "../making/media-limits.ts";
import { ProgressReporter } from "../making/progress-reporter.ts";
import { useOfOne } from "../making/store-one.ts";
import { isReachable, usableModels } from "../making/usable-models.ts";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";
import { audioModelList, audioOutput } from "./audio-texts.ts";
import { type AudioFit, fitAudio, KIND_NAMES } from "./fit-audio.ts";
import { storeSound } from "./store-sound.ts";
import { trySound } from "./try-sound.ts";

export interface AudioServiceDeps extends MediaDeps {
  /**
   * Where this gives undefined, the default for the kind in the settings applies.
   */
  readonly preferred: (userId: string | null, kind: AudioKind) => string | undefined;
  /**
   * `seconds` is 0 when the made sound has no known length, and `chars` is 0 for anything but
   * speech.
   */
  readonly recordUsage: (
    use: MediaUse & { readonly seconds: number; readonly chars: number },
  ) => void;
  readonly clock?: Clock;
}

/**
 * Applies when the settings name no limit per turn. A limit of 0 stays 0, because `??` replaces
 * nothing but null and undefined.
 */
const USUAL_PER_TURN = 6;

/** Makes speech, music and sound effects in conversations. */
export class AudioService {
  readonly #deps: AudioServiceDeps;
  readonly #clock: Clock;
  readonly #limits: MediaLimits;

  constructor(deps: AudioServiceDeps) {
    this.#deps = deps;
    this.#clock = deps.clock ?? systemClock;
    // `now` comes after the spread, so the limits read the same clock as the timing here. It's
    // passed as a bare function, so a clock's `now` mustn't rely on `this`.
    this.#limits = new MediaLimits("sound", { ...deps, now: this.#clock.now });
  }

  async available(session: MediaSession): Promise<boolean> {
    return (await this.#models(session)).some(isReachable);
  }

  /** The models that the session can use, in words for its own model. */
  async modelList(session: MediaSession): Promise<string> {
    const models = (await this.#models(session)).filter(isReachable);
    const { overrides } = this.#deps.settings().imageModels;
    return audioModelList(models, {
      isChosen: (ref, kind) => ref === this.#chosen(session, kind),
      voice: (ref) => overrides[ref]?.audio?.voice,
    });
  }

  /** What goes wrong is told to the model that called; only the person's stop is thrown. */
  generate(input: GenerateAudioInput, context: ToolCallContext): Promise<ToolOutput> {
    return answerFailures(context.signal, () => this.#generate(input, context));
  }

  trySound(draft: ImageProviderDraft, modelId?: string) {
    return trySound(this.#deps, draft, modelId, this.#clock);
  }

  async #generate(input: GenerateAudioInput, context: ToolCallContext): Promise<ToolOutput> {
    // Comes first, so that a request without words fails before a session is loaded.
    const subject = subjectOf(input);
    const { sessionId, signal } = context;
    // Taken before the session and the model are looked up, so the time told in the answer
    // includes those steps and the reservation.
    const start = this.#clock.now();
    const session = await this.#deps.session(sessionId);
    const { userId } = session;
    const model = await this.#pick(session, input);
    // A wish that the model can't come near to throws here, before the reservation, and so uses up
    // no place.
    const fit = this.#fit(input, model.info);
    const reservation = await this.#limits.reserve(
      { sessionId, userId, count: 1 },
      this.#allowance,
    );
    // Nothing may come between the reservation and this `try`: the `finally` ends the reservation
    // after success, failure and a stop alike.
    try {
      const { kind, seconds } = fit.job;
      const shape = { kind: "audio", audioKind: kind, count: 1, seconds } as const;
      const reporter = new ProgressReporter(context, shape, this.#clock.now);
      reporter.tell();
      const { seed, negativePrompt, job: audio } = fit;
      const tuning = this.#deps.settings().imageModels.overrides[model.info.ref]?.tuning ?? {};
      const call = { ...context, session, model };
      // Puts in the clock that the constructor settled on, as `deps.clock` may be undefined.
      const deps = { ...this.#deps, clock: this.#clock };
      const sound = await makeOne(deps, "audio", {
        ...{ model, reporter, sessionId, reservation, start },
        request: { prompt: subject, signal, seed, negativePrompt, tuning, audio },
        store: (made, durationMs) =>
          storeSound(deps, call, { subject, fit, made }, { durationMs, now: this.#clock.now }),
        recordUsage: (made) => {
          // Speech is counted by the text as given, without trimming: " Hi " counts 4.
          const chars = kind === "speech" ? subject.length : 0;
          deps.recordUsage({ ...useOfOne(call, made), seconds: made.seconds ?? 0, chars });
        },
      });
      return audioOutput(sound, fit, this.#clock.now() - start);
    } finally {
      reservation.end();
    }
  }

  async #models({ userId }: MediaSession): Promise<ImageModelInfo[]> {
    const { imageGeneration } = this.#deps.settings();
    // Sound goes off together with `enabled`. By itself it's off only at an explicit false, so a
    // missing `audioEnabled` counts as on.
    if (!imageGeneration.enabled || imageGeneration.audioEnabled === false) return [];
    return usableModels(
      this.#deps,
      userId,
      ({ output, audio }) => output === "audio" && audio !== undefined,
    );
  }

  #chosen({ userId }: MediaSession, kind: AudioKind): string | undefined {
    const { settings, preferred } = this.#deps;
    return preferred(userId, kind) ?? settings().models.defaults[kind];
  }

  async #pick(
    session: MediaSession,
    { kind, model: asked, speakers = [] }: GenerateAudioInput,
  ): Promise<ResolvedImageModel> {
    const all = await this.#models(session);
    const able = chosenFirst(
      all.filter(({ capabilities }) => capabilities.audio?.kinds.includes(kind)),
      this.#chosen(session, kind),
    );
    const reachable = able.filter(isReachable);
    // The first reachable model with room for the speakers goes before earlier ones without it:
    // for two speakers and models that take 1 and 2, the second is picked. If none has room, the
    // first reachable one is taken, and the fit deals with the speakers. An unreachable model is
    // the last resort, so `usual` is missing only when no model makes this kind.
    const usual =
      reachable.find((model) => speakersOf(model) >= speakers.length) ?? reachable[0] ?? able[0];
    if (!usual) throw new ImageCallError(noModel(kind, all));
    // A model asked for by name is looked up among all that make the kind, reachable or not, and
    // its room for speakers isn't compared here.
    const { ref } = asked ? namedModel(able, asked, KIND_NAMES[kind]) : usual;
    const { registry, isAdmin } = this.#deps;
    const { userId } = session;
    return registry.resolve(ref, { admin: isAdmin(userId), userId });
  }

  /**
   * Renames the tool's `negative_prompt` to the name that `fitAudio` reads, and adds the admin's
   * voice and length for this very model.
   */
  #fit(input: GenerateAudioInput, { ref, capabilities }: ImageModelInfo): AudioFit {
    const { negative_prompt: negativePrompt, ...ask } = input;
    const defaults = this.#deps.settings().imageModels.overrides[ref]?.audio;
    return fitAudio(capabilities, { ...ask, negativePrompt }, defaults);
  }

  get #allowance() {
    const { maxAudioPerTurn, maxAudioPerUserPerDay, maxAudioSpendPerUserPerDayUsd } =
      this.#deps.settings().imageGeneration;
    return {
      perTurn: maxAudioPerTurn ?? USUAL_PER_TURN,
      perDay: maxAudioPerUserPerDay,
      spendPerDayUsd: maxAudioSpendPerUserPerDayUsd,
    };
  }
}

/**
 * A model that doesn't say how many speakers it takes counts as taking one.
 */
const speakersOf = ({ capabilities }: ImageModelInfo) => capabilities.audio?.maxSpeakers ?? 1;

const MISSING = {
  speech: "Speech needs `text`: exactly the words to say.",
  music: "Music needs `prompt`: what it should sound like.",
  sound: "A sound effect needs `prompt`: what it should sound like.",
} as const;

/** The words to say, or what it should sound like. */
function subjectOf({ kind, text, prompt }: GenerateAudioInput): string {
  // The other field never stands in: speech with just a `prompt` is refused. Blank text counts as
  // missing, but text that passes is returned untrimmed.
  const subject = kind === "speech" ? text : prompt;
  if (!subject?.trim()) throw new ImageCallError(MISSING[kind]);
  return subject;
}

function noModel(kind: AudioKind, others: readonly ImageModelInfo[]): string {
  const kinds = new Set(others.flatMap(({ capabilities }) => capabilities.audio?.kinds ?? []));
  // Also the case when sound is switched off in the settings, since the list of models is empty
  // then too.
  if (kinds.size === 0) {
    return "No sound model is available. An admin adds one in Settings › Media.";
  }
  const names = [...kinds].map((each) => KIND_NAMES[each]).join(" and ");
  return `No model here makes ${KIND_NAMES[kind]}; the sound models here make ${names}.${TELL_THE_PERSON}`;
}
