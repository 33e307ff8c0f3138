/*
 * Turns the configured providers into the list of models that people can dictate with, and picks
 * one of them by id. A provider's address is first looked up among known internet hosts; a media
 * provider that isn't found there can still count as a local server, by its preset and model
 * names. What is found gets sorted, freed of duplicates and headed by the built-in model. The ids
 * carry kind, provider and model, and pickDictation relies on that form to find a replaced model
 * at the same provider.
 */
import { SERVICES } from "@velmora/protocol/build";
import type { DictationSource } from "@velmora/protocol/dictation";
import type { ImageProviderConfig } from "@velmora/protocol/images";
import type { ProviderConfig } from "@velmora/protocol/settings";
import type { BatchDialect } from "./phrases/transcribe.ts";

/** The model that comes with Velmora, as a source and as a provider. */
export const BUILTIN_SOURCE = "builtin";

export interface DictationOwner {
  readonly kind: "text" | "media";
  readonly id: string;
}

/** Everything that it takes to dictate with one service's model. */
export interface DictationChoice {
  readonly source: DictationSource;
  readonly dialect: "builtin" | "mistral-realtime" | BatchDialect;
  readonly baseUrl: string;
  readonly model: string;
  /** Whose key it takes. */
  readonly provider: DictationOwner;
}

export interface DictationProviders {
  readonly text: readonly Pick<ProviderConfig, "id" | "type" | "name" | "baseUrl" | "enabled">[];
  readonly media: readonly Pick<
    ImageProviderConfig,
    "id" | "type" | "name" | "baseUrl" | "enabled" | "preset" | "models"
  >[];
  /**
   * Null leaves the built-in model out of the list.
   */
  readonly builtin: Pick<DictationSource, "label" | "provider"> | null;
}

/** What people can dictate with, the best first. */
export function dictationChoices({ text, media, builtin }: DictationProviders): DictationChoice[] {
  const found = [
    ...text
      .filter(({ type, enabled }) => enabled && TEXT_TYPES.includes(type))
      .flatMap((provider) => choicesOf("text", provider, hosted(provider.baseUrl))),
    ...media
      .filter(({ enabled }) => enabled)
      .flatMap((provider) =>
        choicesOf("media", provider, hosted(provider.baseUrl) ?? localOffer(provider)),
      ),
  ];
  const rank = ({ source, baseUrl }: DictationChoice) => {
    if (source.live) return 0;
    return hosted(baseUrl) ? 2 : 1;
  };
  // The sort is stable: within a rank, the order of the settings stays, with text providers before
  // media ones.
  const sorted = found.toSorted((a, b) => rank(a) - rank(b));
  // Of equal choices the first stays, and with it the provider whose key is used. A Map gives its
  // values in the order they were added, so the sorting survives.
  const first = new Map<string, DictationChoice>();
  for (const choice of sorted) if (!first.has(sameAs(choice))) first.set(sameAs(choice), choice);
  return [...(builtin ? [builtinChoice(builtin)] : []), ...first.values()];
}

/** OpenAI's model, and those of which it takes the place. */
const TRANSCRIBE = "gpt-transcribe";
/**
 * The colon and the end anchor make it match a whole model name: "text:open:whisper-1" fits,
 * "media:box:org/whisper-1" doesn't.
 */
const REPLACED = /:(?:whisper-1|gpt-4o(?:-mini)?-transcribe)$/;

/** The admin's choice or what took its place, as long as that is offered, else the best. */
export function pickDictation(
  choices: readonly DictationChoice[],
  chosen: string | undefined,
): DictationChoice | undefined {
  const offered = (id = "") => choices.find(({ source }) => source.id === id);
  // The exact id goes first, so that a server which still offers an old model keeps it. Otherwise
  // "text:open:whisper-1" is looked up again as "text:open:gpt-transcribe", which only the same
  // provider can answer.
  return offered(chosen) ?? offered(chosen?.replace(REPLACED, `:${TRANSCRIBE}`)) ?? choices[0];
}

interface SpeechOffer {
  readonly dialect: "mistral-realtime" | BatchDialect;
  readonly models: readonly { readonly id: string; readonly label: string }[];
}

const TEXT_TYPES: readonly string[] = ["openai", "openai-compatible", "mistral", "mistral-vibe"];

const offer = (dialect: SpeechOffer["dialect"], models: Readonly<Record<string, string>>) => ({
  dialect,
  models: Object.entries(models).map(([id, label]) => ({ id, label })),
});

const TOGETHER = offer("openai", { "openai/whisper-large-v3": "Whisper Large v3" });
const HOSTED: ReadonlyMap<string | undefined, SpeechOffer> = new Map([
  [
    hostOf(SERVICES.mistral.api),
    offer("mistral-realtime", {
      "voxtral-mini-transcribe-realtime-3": "Voxtral Realtime",
    }),
  ],
  [hostOf(SERVICES.openAi.api), offer("openai", { [TRANSCRIBE]: "GPT Transcribe" })],
  [
    hostOf(SERVICES.groq.api),
    offer("openai", { "whisper-large-v3-turbo": "Whisper Large v3 Turbo" }),
  ],
  [hostOf(SERVICES.together.api), TOGETHER],
  ["api.together.ai", TOGETHER],
  [hostOf(SERVICES.elevenLabs.api), offer("elevenlabs", { scribe_v2: "Scribe v2" })],
  [hostOf(SERVICES.deepgram.api), offer("deepgram", { "nova-3": "Nova-3" })],
]);

/** What a service on the internet is known to offer. */
function hosted(baseUrl: string): SpeechOffer | undefined {
  const host = hostOf(baseUrl);
  return host === undefined ? undefined : HOSTED.get(host);
}

/** The presets of servers that may know speech, with the model of those that have just one. */
const LOCAL_PRESETS: Readonly<Record<string, string | null>> = {
  speaches: null,
  "localai-speech": "whisper-1",
  localai: null,
  "koboldcpp-speech": "whisper",
  "vllm-omni": null,
  "openai-compatible-speech": null,
  "openai-compatible": null,
};

const SPEECH_TO_TEXT = /whisper|transcri|parakeet|canary|voxtral|moonshine|sensevoice|stt|asr/i;

function localOffer({
  type,
  preset = "",
  models = [],
}: DictationProviders["media"][number]): SpeechOffer | undefined {
  const isOurs = type === "openai-speech" || type === "openai-images";
  // Looks at own keys only, as a plain lookup of "constructor" would find an inherited function.
  if (!isOurs || !Object.hasOwn(LOCAL_PRESETS, preset)) return undefined;
  const fitting = models.filter((id) => SPEECH_TO_TEXT.test(id));
  const known = LOCAL_PRESETS[preset];
  // The preset's own model steps in only when no listed name fits: "koboldcpp-speech" without
  // models gives "whisper", while "speaches" with just "kokoro" gives an empty list and so no
  // choice.
  const ids = fitting.length === 0 && known ? [known] : fitting;
  return {
    dialect: "openai",
    models: ids.map((id) => ({ id, label: id.split("/").at(-1) ?? id })),
  };
}

function choicesOf(
  kind: DictationOwner["kind"],
  { id, name, baseUrl }: Pick<ProviderConfig, "id" | "name" | "baseUrl">,
  offered: SpeechOffer | undefined,
): DictationChoice[] {
  if (!offered) return [];
  const { dialect, models } = offered;
  return models.map((model) => ({
    source: {
      id: `${kind}:${id}:${model.id}`,
      label: model.label,
      provider: name,
      live: dialect === "mistral-realtime",
    },
    dialect,
    baseUrl,
    model: model.id,
    provider: { kind, id },
  }));
}

/** Two providers may lead to one model of one service. */
function sameAs({ dialect, baseUrl, model }: DictationChoice): string {
  return JSON.stringify([dialect, hosted(baseUrl) ? hostOf(baseUrl) : baseUrl, model]);
}

function builtinChoice(names: Pick<DictationSource, "label" | "provider">): DictationChoice {
  return {
    source: { id: BUILTIN_SOURCE, ...names, live: true },
    dialect: "builtin",
    baseUrl: "",
    model: BUILTIN_SOURCE,
    provider: { kind: "text", id: BUILTIN_SOURCE },
  };
}

function hostOf(baseUrl: string): string | undefined {
  return URL.parse(baseUrl)?.hostname;
}
