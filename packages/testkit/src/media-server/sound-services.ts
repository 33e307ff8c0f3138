/*
 * Describes sound services as data: where the key goes, which routes exist, which fields they take
 * and how a sound comes back. SoundService reads one such entry and does the checking and
 * answering. A route with an answer returns that as JSON, and one without makes a sound, as a WAV
 * file unless the entry has its own form. Services that share the same speech route are built by
 * one helper, which takes their fields and additional routes.
 */
import type { SoundProtocol, SoundRoute } from "./sound-service.ts";

/**
 * The space at the end matters, because the key is appended directly: "Bearer " and "right-key"
 * have to give "Bearer right-key". This constant must stand above the table, since openAi reads it
 * while the table is being built.
 */
const BEARER = ["authorization", "Bearer "] as const;
/**
 * Several services list their voices under this route, each with an answer of its own.
 */
const VOICES = "GET /v1/audio/voices";

/** By the preset that people add each service from. */
export const SOUND_SERVICES = {
  "openai-speech": openAi("model* input* voice* response_format speed instructions"),
  "azure-speech": {
    key: ["api-key"],
    routes: {
      "POST /openai/deployments/*/audio/speech": {
        fields: "model* input* voice* response_format speed instructions",
      },
    },
  },
  "groq-speech": { ...openAi("model* input* voice* response_format"), base: "/openai" },
  "openrouter-speech": {
    ...openAi("model* input* voice response_format speed instructions"),
    base: "/api",
    // This replaces the WAV file with a body that has no header, so the sample rate can be learned
    // only from the content type.
    sound: () => new Response("raw sound", { headers: { "content-type": "audio/pcm;rate=22050" } }),
  },
  "together-speech": openAi("model* input* voice response_format", {
    "GET /v1/voices": { answer: { data: [] } },
  }),
  "mistral-speech": openAi("model* input* voice_id response_format", {
    "GET /v2/audio/voices": { answer: { data: [] } },
  }),
  kokoro: openAi("model* input* voice response_format speed stream*", { [VOICES]: { answer: [] } }),
  speaches: openAi("model* input* voice* response_format speed stream_format sample_rate"),
  "localai-speech": openAi("model* input* voice response_format speed instructions language", {
    [VOICES]: { answer: [] },
    "POST /v1/sound-generation": {
      fields: "model_id* text* duration_seconds lyrics instrumental vocal_language",
    },
  }),
  chatterbox: openAi("model* input* voice response_format speed language", {
    [VOICES]: { answer: [] },
  }),
  "ollama-speech": openAi("model* input* voice response_format", {
    "GET /api/version": { answer: { version: "1" } },
    "GET /api/tags": { answer: { models: [] } },
    "POST /api/show": { fields: "model*", answer: { capabilities: ["completion"] } },
  }),
  elevenlabs: {
    key: ["xi-api-key"],
    routes: {
      "GET /v1/models": { answer: [] },
      "GET /v2/voices": { answer: { voices: [], has_more: false } },
      "POST /v1/text-to-speech/*": { fields: "text* model_id language_code voice_settings seed" },
      "POST /v1/music": { fields: "prompt* model_id music_length_ms force_instrumental" },
      "POST /v1/sound-generation": { fields: "text* model_id duration_seconds" },
    },
  },
  "gemini-audio": {
    key: ["x-goog-api-key"],
    routes: {
      "GET /v1beta/models": { answer: { models: [] } },
      "POST /v1beta/interactions": { fields: "model* input* response_format generation_config" },
    },
    // The sound is a text field inside JSON here, so a caller has to take it out of the steps and
    // read its rate from the MIME type.
    sound: () => {
      const part = { type: "audio", mime_type: "audio/l16; rate=24000", data: "c291bmQ=" };
      return Response.json({ steps: [{ type: "model_output", content: [part] }] });
    },
  },
  cartesia: {
    key: BEARER,
    headers: { "cartesia-version": "2026-08-14" },
    routes: {
      "GET /voices": { answer: { data: [] } },
      "POST /tts/bytes": {
        fields: "model_id* transcript* voice* output_format* language generation_config",
        // This runs after the names of the fields have passed, so it deals with values alone.
        refusal: ({ language, generation_config }) => {
          // Object turns a missing generation_config into an empty object, which leaves the speed
          // at 1.
          const { speed = 1 } = Object(generation_config);
          // Both limits are allowed themselves: 0.6 and 1.5 pass, while 0.5 and 1.6 are refused.
          if (speed < 0.6 || speed > 1.5) return "speed must be between 0.6 and 1.5";
          // Two small letters are needed, so "en" passes and "en-US" does not. A language that is
          // left out passes too.
          const isCode = language === undefined || /^[a-z]{2}$/.test(String(language));
          return isCode ? undefined : `Unsupported language ${language}`;
        },
      },
    },
  },
  deepgram: {
    key: ["authorization", "Token "],
    routes: {
      "GET /v1/projects": { answer: { projects: [] } },
      "GET /v1/models": { answer: { stt: [], tts: [] } },
      "POST /v1/speak": { fields: "text*" },
    },
  },
  "fish-audio": {
    key: BEARER,
    routes: {
      "GET /model": { answer: { items: [] } },
      "POST /v1/tts": { fields: "text* format reference_id prosody" },
    },
  },
  "fish-speech": {
    key: BEARER,
    routes: {
      "GET /v1/health": { answer: { status: "ok" } },
      "POST /v1/tts": { fields: "text* format reference_id prosody seed" },
    },
  },
  "minimax-audio": {
    key: BEARER,
    routes: {
      "POST /v1/get_voice": { fields: "voice_type*", answer: { base_resp: { status_code: 0 } } },
      "POST /v1/t2a_v2": {
        fields: "model* text* stream output_format voice_setting* audio_setting language_boost",
        // A missing value counts as "auto". Otherwise a capitalised name is needed: "English" and
        // "Chinese,Yue" pass, while "english" and "en" are refused.
        refusal: ({ language_boost: language = "auto" }) =>
          /^(?:auto|[A-Z][a-z]+(?:,Yue)?)$/.test(String(language))
            ? undefined
            : `invalid params, language_boost ${language}`,
      },
    },
    // The sound comes as text within JSON, beside a status code in the body, so a caller has to
    // look there as well as at the HTTP status.
    sound: () => Response.json({ data: { audio: "00ffAB" }, base_resp: { status_code: 0 } }),
  },
  "xai-speech": {
    key: BEARER,
    routes: {
      "GET /v1/tts/voices": { answer: { voices: [] } },
      "POST /v1/tts": { fields: "text* language* voice_id output_format speed" },
    },
  },
} as const satisfies Readonly<Record<string, SoundProtocol>>;

/**
 * As a function declaration this can be called by the table above it, which an arrow function in a
 * const could not. The paths begin with "/v1", and an entry whose service has something before
 * that adds a base, which SoundService removes before it matches: "/openai/v1/models" becomes
 * "/v1/models".
 */
function openAi(fields: string, more: Readonly<Record<string, SoundRoute>> = {}): SoundProtocol {
  // The additional routes are spread last, so one with the same method and path would replace the
  // common route. The speech route has no answer, which is what makes it produce sounds.
  return {
    key: BEARER,
    routes: {
      "GET /v1/models": { answer: { data: [] } },
      "POST /v1/audio/speech": { fields },
      ...more,
    },
  };
}
