import { z } from "zod";

/** Dictation sound is mono PCM: signed 16-bit little-endian samples at this rate. */
export const DICTATION_SAMPLE_RATE = 16_000;
export const DICTATION_MAX_MS = 600_000;
/** Two seconds of sound. */
export const DICTATION_CHUNK_MAX_BYTES = 64_000;

export const DictationLanguage = z
  .string()
  .regex(/^(auto|[a-z]{2})$/, "A two-letter language code, or auto");
export type DictationLanguage = z.infer<typeof DictationLanguage>;

/** A speech-to-text service that dictation can use. */
export const DictationSource = z.object({
  /** "builtin", or "text:" or "media:" with a provider's id, a colon and the model. */
  id: z.string(),
  label: z.string(),
  provider: z.string(),
  /** Text shows up as the person talks, not only when they pause. */
  live: z.boolean(),
});
export type DictationSource = z.infer<typeof DictationSource>;

/** The speech model on the backend's own machine. */
export const BuiltinSpeechState = z.object({
  state: z.enum(["unsupported", "missing", "downloading", "ready", "failed"]),
  received: z.number().optional(),
  total: z.number().optional(),
  /** What a download would take. */
  bytes: z.number().optional(),
  error: z.string().optional(),
});
export type BuiltinSpeechState = z.infer<typeof BuiltinSpeechState>;

export const DictationStatus = z.object({
  enabled: z.boolean(),
  source: DictationSource.nullable(),
  /** Only admins get the candidates, and what they chose. */
  sources: z.array(DictationSource),
  chosen: z.string().nullable(),
  builtin: BuiltinSpeechState.optional(),
});
export type DictationStatus = z.infer<typeof DictationStatus>;

export const DictationId = z.string().min(1).max(100);
export type DictationId = z.infer<typeof DictationId>;

export const DictationStart = z.object({
  language: DictationLanguage,
  /** Words to expect, such as file names, so that they are spelled the way they are written. */
  hints: z.array(z.string().trim().min(1).max(100)).max(50).optional(),
});
export type DictationStart = z.infer<typeof DictationStart>;

export const DictationAudio = z.object({
  id: DictationId,
  /** Counts a dictation's chunks from 0, since calls may arrive out of order. */
  seq: z.int().min(0).max(1_000_000),
  pcm: z.string().max(Math.ceil(DICTATION_CHUNK_MAX_BYTES / 3) * 4),
});
export type DictationAudio = z.infer<typeof DictationAudio>;

/** All words so far. */
export const DictationUpdate = z.object({
  id: z.string(),
  text: z.string(),
  error: z.string().optional(),
});
export type DictationUpdate = z.infer<typeof DictationUpdate>;

export interface SpokenLanguage {
  readonly code: string;
  readonly label: string;
  readonly native: string;
}

/** In the order in which they are offered. */
export const DICTATION_LANGUAGES: readonly SpokenLanguage[] = [
  { code: "en", label: "English", native: "English" },
  { code: "zh", label: "Chinese", native: "中文" },
  { code: "hi", label: "Hindi", native: "हिन्दी" },
  { code: "es", label: "Spanish", native: "Español" },
  { code: "fr", label: "French", native: "Français" },
  { code: "ar", label: "Arabic", native: "العربية" },
  { code: "pt", label: "Portuguese", native: "Português" },
  { code: "ru", label: "Russian", native: "Русский" },
  { code: "de", label: "German", native: "Deutsch" },
  { code: "ja", label: "Japanese", native: "日本語" },
  { code: "it", label: "Italian", native: "Italiano" },
  { code: "ko", label: "Korean", native: "한국어" },
  { code: "tr", label: "Turkish", native: "Türkçe" },
  { code: "nl", label: "Dutch", native: "Nederlands" },
  { code: "pl", label: "Polish", native: "Polski" },
  { code: "uk", label: "Ukrainian", native: "Українська" },
  { code: "vi", label: "Vietnamese", native: "Tiếng Việt" },
  { code: "id", label: "Indonesian", native: "Bahasa Indonesia" },
  { code: "th", label: "Thai", native: "ไทย" },
  { code: "sv", label: "Swedish", native: "Svenska" },
  { code: "da", label: "Danish", native: "Dansk" },
  { code: "no", label: "Norwegian", native: "Norsk" },
  { code: "fi", label: "Finnish", native: "Suomi" },
  { code: "cs", label: "Czech", native: "Čeština" },
  { code: "sk", label: "Slovak", native: "Slovenčina" },
  { code: "hu", label: "Hungarian", native: "Magyar" },
  { code: "ro", label: "Romanian", native: "Română" },
  { code: "bg", label: "Bulgarian", native: "Български" },
  { code: "el", label: "Greek", native: "Ελληνικά" },
  { code: "he", label: "Hebrew", native: "עברית" },
  { code: "fa", label: "Persian", native: "فارسی" },
  { code: "ur", label: "Urdu", native: "اردو" },
  { code: "bn", label: "Bengali", native: "বাংলা" },
  { code: "ta", label: "Tamil", native: "தமிழ்" },
  { code: "ms", label: "Malay", native: "Bahasa Melayu" },
  { code: "tl", label: "Tagalog", native: "Tagalog" },
  { code: "sw", label: "Swahili", native: "Kiswahili" },
  { code: "ca", label: "Catalan", native: "Català" },
  { code: "hr", label: "Croatian", native: "Hrvatski" },
  { code: "sr", label: "Serbian", native: "Српски" },
  { code: "sl", label: "Slovenian", native: "Slovenščina" },
  { code: "lt", label: "Lithuanian", native: "Lietuvių" },
  { code: "lv", label: "Latvian", native: "Latviešu" },
  { code: "et", label: "Estonian", native: "Eesti" },
  { code: "is", label: "Icelandic", native: "Íslenska" },
  { code: "ga", label: "Irish", native: "Gaeilge" },
  { code: "cy", label: "Welsh", native: "Cymraeg" },
  { code: "af", label: "Afrikaans", native: "Afrikaans" },
];

/** The name of a stored language. A code that isn't offered is its own name. */
export function dictationLanguageLabel(code: string | null | undefined): string {
  if (!code || code === "auto") return "Auto";
  return DICTATION_LANGUAGES.find((language) => language.code === code)?.label ?? code;
}
