/** How the services differ that copy OpenAI's API for speech. */
import type { AudioVoice } from "@velmora/protocol/images";
import type { ImageInstance } from "../media-adapter.ts";
import { namedVoices } from "./voices.ts";

export interface SpeechService {
  /** Where its models are found; `typed` when it can't tell them. */
  readonly models: "table" | "typed" | "openrouter" | "v1" | "ollama";
  /** Where its list holds no other kinds of models. */
  readonly listsOnlySpeech?: true;
  /** Its voices can be asked for: once, or for each model; or its list of models tells them. */
  readonly listsVoices?: "once" | "by-model" | "with-models";
  /** Those that it has whether a model is known or not. */
  readonly voices?: readonly AudioVoice[];
  readonly format: "mp3" | "wav";
  readonly direction?: true;
  readonly speed?: true;
  readonly language?: true;
  readonly maxChars?: number;
  /** Where the field isn't called `voice`. */
  readonly voiceField?: string;
  /** What each request also says. */
  readonly added?: Readonly<Record<string, unknown>>;
  /** What a `typed` one is asked for when nobody typed a model. */
  readonly usualModel?: string;
  /** Other than the list of models; null when nothing can be asked without a cost. */
  readonly healthPath?: string | null;
}

export interface SpeechModel {
  readonly id: string;
  readonly name: string;
  readonly voices?: readonly AudioVoice[];
  readonly direction?: true;
}

const OTHERS: SpeechService = { models: "v1", listsVoices: "once", format: "mp3", speed: true };
const VOICES_PATH = "/v1/audio/voices";

const AZURE_VOICES = namedVoices(["alloy", "echo", "fable", "onyx", "nova", "shimmer"]);

const SERVICES: Readonly<Record<string, SpeechService>> = {
  "openai-speech": { models: "table", format: "mp3", direction: true, speed: true, maxChars: 4096 },
  "azure-speech": {
    models: "typed",
    voices: AZURE_VOICES,
    format: "mp3",
    direction: true,
    speed: true,
    maxChars: 4096,
    healthPath: null,
  },
  "groq-speech": { models: "table", format: "wav", maxChars: 200 },
  "openrouter-speech": { models: "openrouter", format: "mp3", direction: true, speed: true },
  "together-speech": { models: "table", listsVoices: "once", format: "mp3" },
  "mistral-speech": {
    models: "table",
    listsVoices: "once",
    format: "mp3",
    voiceField: "voice_id",
  },
  kokoro: { ...OTHERS, listsOnlySpeech: true, added: { stream: false } },
  speaches: { ...OTHERS, listsOnlySpeech: true, listsVoices: "with-models" },
  "localai-speech": { ...OTHERS, listsVoices: "by-model", direction: true, language: true },
  "koboldcpp-speech": {
    models: "typed",
    listsVoices: "once",
    format: "mp3",
    direction: true,
    language: true,
    usualModel: "koboldcpp",
    healthPath: VOICES_PATH,
  },
  chatterbox: {
    ...OTHERS,
    models: "typed",
    language: true,
    usualModel: "chatterbox",
    healthPath: VOICES_PATH,
  },
  "ollama-speech": {
    models: "ollama",
    format: "wav",
    maxChars: 4096,
    healthPath: "/api/version",
  },
  "vllm-omni": { ...OTHERS, direction: true, language: true },
};

export const speechService = ({ preset = "" }: ImageInstance) => SERVICES[preset] ?? OTHERS;

const TTS1_VOICES = namedVoices([
  ...["alloy", "ash", "coral", "echo", "fable", "nova", "onyx", "sage", "shimmer"],
]);
const OPENAI_VOICES = namedVoices([
  ...["alloy", "ash", "ballad", "coral", "echo", "fable", "nova", "onyx", "sage", "shimmer"],
  ...["verse", "marin", "cedar"],
]);

const GROQ_GENDER = {
  ...{ autumn: "female", diana: "female", hannah: "female" },
  ...{ austin: "male", daniel: "male", troy: "male" },
  ...{ abdullah: "male", fahad: "male", sultan: "male" },
  ...{ lulwa: "female", noura: "female", aisha: "female" },
};
const [ENGLISH, ARABIC] = [
  ["autumn", "diana", "hannah", "austin", "daniel", "troy"],
  ["abdullah", "fahad", "sultan", "lulwa", "noura", "aisha"],
].map((ids) => namedVoices(ids, GROQ_GENDER));

/** OpenAI has no speech model that outlives this day. */
const untilTheirEnd = (name: string) => `${name} (until 6 January 2027)`;

const TABLES: Readonly<Record<string, readonly SpeechModel[]>> = {
  "openai-speech": [
    {
      id: "gpt-4o-mini-tts",
      name: untilTheirEnd("GPT-4o mini TTS"),
      voices: OPENAI_VOICES,
      direction: true,
    },
    { id: "tts-1-hd", name: untilTheirEnd("TTS-1 HD"), voices: TTS1_VOICES },
    { id: "tts-1", name: untilTheirEnd("TTS-1"), voices: TTS1_VOICES },
  ],
  "groq-speech": [
    { id: "canopylabs/orpheus-v1-english", name: "Orpheus English", voices: ENGLISH },
    { id: "canopylabs/orpheus-arabic-saudi", name: "Orpheus Arabic (Saudi)", voices: ARABIC },
  ],
  "together-speech": [
    { id: "cartesia/sonic", name: "Cartesia Sonic" },
    { id: "hexgrad/Kokoro-82M", name: "Kokoro" },
    { id: "canopylabs/orpheus-3b-0.1-ft", name: "Orpheus" },
  ],
  "mistral-speech": [
    { id: "voxtral-mini-tts-3-0", name: "Voxtral Mini TTS 3" },
    { id: "voxtral-mini-tts-2603", name: "Voxtral Mini TTS" },
  ],
};

/** For services that don't list their models for speech. */
export const knownSpeechModels = ({ preset = "" }: ImageInstance) => TABLES[preset] ?? [];
