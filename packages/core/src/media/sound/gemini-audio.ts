/*
 * Makes speech and music through a single endpoint, with one body shape for each. Listing needs no
 * request: it merges the built-in models with those in the instance, sorted by what their ids
 * contain. For a run, `generate` builds the body with `geminiSpeechBody` or `lyriaBody`, sends it,
 * and lets `interactionSound` find the sound or the reason for a refusal. Speech carries
 * directions and speakers as annotations, while music puts length and lyrics into the prompt's
 * text.
 */
import type { AudioCapabilities } from "@velmora/protocol/images";
import { arr, rec, str } from "../../loose-values.ts";
import { geminiHeaders } from "../hosted/gemini-access.ts";
import type {
  AudioJob,
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import { failureOf, listedModel, noImage, refusal } from "../requests/service-answers.ts";
import { adapter } from "./sound-adapter.ts";
import { rawSound } from "./sound-answers.ts";
import { soundModel } from "./sound-model.ts";
import { speakerTurns } from "./speaker-turns.ts";
import { namedVoices, withVoices } from "./voices.ts";

/**
 * The groups are spread into one object, whose keys become the voices' names. A name entered twice
 * would silently keep just its last word.
 */
const VOICES = {
  ...{ Zephyr: "bright", Puck: "upbeat", Charon: "informative", Kore: "firm" },
  ...{ Fenrir: "excitable", Leda: "youthful", Orus: "firm", Aoede: "breezy" },
  ...{ Callirrhoe: "easy-going", Autonoe: "bright", Enceladus: "breathy", Iapetus: "clear" },
  ...{ Umbriel: "easy-going", Algieba: "smooth", Despina: "smooth", Erinome: "clear" },
  ...{ Algenib: "gravelly", Rasalgethi: "informative", Laomedeia: "upbeat", Achernar: "soft" },
  ...{ Alnilam: "firm", Schedar: "even", Gacrux: "mature", Pulcherrima: "forward" },
  ...{ Achird: "friendly", Zubenelgenubi: "casual", Vindemiatrix: "gentle" },
  ...{ Sadachbia: "lively", Sadaltager: "knowledgeable", Sulafat: "warm" },
};
const USUAL_VOICE = "Kore";

const SPEECH = soundModel({
  kinds: ["speech"],
  ...withVoices(namedVoices(Object.keys(VOICES), VOICES), USUAL_VOICE),
  direction: true,
  maxSpeakers: 2,
  maxChars: 30_000,
});

const music = (lengths: Pick<AudioCapabilities, "durations" | "defaultSeconds">) =>
  soundModel({ kinds: ["music"], ...lengths, lyrics: true, vocals: "optional" });

/**
 * The step fits the half minutes that `spokenLength` rounds to, so a length from this range
 * reaches the prompt unchanged. With finer steps, 100 seconds would be told as 1.5 minutes.
 */
const SONGS = music({
  durations: { kind: "range", min: 30, max: 240, step: 30 },
  defaultSeconds: 120,
});
/**
 * Shared by the listing and `lyriaBody`, which leaves out the length for exactly this id.
 */
const CLIP_MODEL = "lyria-3-clip-preview";
const CLIPS = music({ durations: { kind: "list", seconds: [30] }, defaultSeconds: 30 });

/** Google's models for speech and music. */
export function createGeminiAudio(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  return adapter(instance, deps, {
    type: "gemini-audio",
    listModels: async () => models(instance),
    healthPath: "/v1beta/models?pageSize=1",
    headers: geminiHeaders(instance),
    run: (request) => generate(instance, deps, request),
  });
}

/**
 * Known models keep their own names and capabilities even when the instance names them too. Other
 * ids are listed if they contain `tts` or `lyria`, under the id itself as the name, and the rest
 * are left out.
 */
function models(instance: ImageInstance): ListedMediaModel[] {
  const known = [
    ["gemini-3.8-flash-tts", "Gemini 3.8 Flash TTS", SPEECH],
    ["gemini-3.8-flash-lite-tts", "Gemini 3.8 Flash-Lite TTS", SPEECH],
    ["lyria-3.5", "Lyria 3.5", SONGS],
    [CLIP_MODEL, "Lyria 3 Clip", CLIPS],
  ] as const;
  const others = [...new Set(instance.models)].filter((id) => known.every(([each]) => each !== id));
  const typed = (pattern: RegExp, capabilities: typeof SPEECH) =>
    others.filter((id) => pattern.test(id)).map((id) => [id, id, capabilities] as const);
  // The cut at 2 relies on the speech models standing first in `known`. A third one there needs a
  // new cut, or it would be listed among the music.
  return [
    ...known.slice(0, 2),
    ...typed(/tts/i, SPEECH),
    ...known.slice(2),
    ...typed(/lyria/i, SONGS),
  ].map(([id, displayName, capabilities]) =>
    listedModel(instance, id, capabilities, "catalog", { displayName }),
  );
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { audio = { kind: "speech" }, signal } = request;
  // A request without audio settings counts as speech. Any other kind is sent as music.
  const body =
    audio.kind === "speech" ? geminiSpeechBody(request, audio) : lyriaBody(request, audio);
  const response = await deps.fetch(`${instance.baseUrl}/v1beta/interactions`, {
    method: "POST",
    headers: geminiHeaders(instance),
    body: JSON.stringify(body),
    signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const { sound, blocked } = interactionSound(await response.json());
  // Sound goes first, whatever the status says. Without it, `blocked` tells a refusal, with its
  // reason, from an answer that was merely silent.
  if (sound) {
    yield sound;
    yield { type: "finish", reason: "done" };
  } else {
    yield blocked === undefined
      ? noImage(instance, "its answer had no sound")
      : refusal(instance, blocked);
  }
}

/**
 * The shape of `speech_config` depends on the speakers: an object that pairs names with voices, or
 * a list with a single voice. With speakers, the job's own `voice` isn't used.
 */
function geminiSpeechBody({ model, prompt }: ImageRequest, audio: AudioJob): object {
  const { speakers, voice = USUAL_VOICE } = audio;
  return {
    model,
    input: [{ type: "user_input", content: spokenContent(prompt, audio) }],
    response_format: { type: "audio" },
    generation_config: {
      speech_config: speakers
        ? { speakers: speakers.map((speaker) => ({ speaker: speaker.name, voice: speaker.voice })) }
        : [{ voice }],
    },
  };
}

/**
 * Without speakers the whole prompt is one part. With them, `speakerTurns` cuts it into turns,
 * each of which carries its speaker's name and the same direction. When there is neither speaker
 * nor direction, the annotations are left out entirely.
 */
function spokenContent(prompt: string, { speakers, direction }: AudioJob): object[] {
  const part = (text: string, speaker?: string) => ({
    type: "text",
    text,
    ...((speaker || direction) && {
      annotations: [{ type: "speech_metadata", speaker, style: direction }],
    }),
  });
  if (!speakers) return [part(prompt)];
  return speakerTurns(prompt, speakers).map(({ speaker, text }) => part(text, speaker.name));
}

/**
 * The body has no fields for length, vocals or lyrics, so they are added to the prompt as
 * paragraphs of their own. Instrumental is tested first, so lyrics given along with it are
 * dropped.
 */
function lyriaBody({ model, prompt }: ImageRequest, audio: AudioJob): object {
  const { seconds, instrumental, lyrics } = audio;
  const input = [prompt];
  if (seconds && model !== CLIP_MODEL) input.push(`About ${spokenLength(seconds)} long.`);
  if (instrumental) input.push("Instrumental only, no vocals.");
  else if (lyrics) input.push(`With these lyrics:\n${lyrics}`);
  return { model, input: input.join("\n\n"), response_format: { type: "audio" } };
}

/**
 * Minutes are rounded to halves: 75 seconds are 2.5 halves, rounded to 3, and so 1.5 minutes.
 * Below 60 the seconds are kept, as in "45 seconds".
 */
const spokenLength = (seconds: number) =>
  seconds < 60 ? `${Math.round(seconds)} seconds` : `${Math.round(seconds / 30) / 2} minutes`;

function interactionSound(answer: unknown) {
  const { steps, status, error } = rec(answer);
  // Just the steps of type `model_output` count, and among their parts the last sound that has
  // data.
  const part = arr(steps)
    .map(rec)
    .filter(({ type }) => type === "model_output")
    .flatMap(({ content }) => arr(content).map(rec))
    .findLast(({ type, data }) => type === "audio" && str(data));
  if (part) {
    // Raw samples need a type from `rawSound` to go with them. For other sounds, and for those
    // without a type, the `mime` key is absent.
    const isRaw = /l16|pcm/i.test(str(part.mime_type) ?? "");
    const mime = isRaw ? { mime: rawSound(24_000) } : {};
    return { sound: { type: "audio", bytes: bytesOfBase64(String(part.data)), ...mime } as const };
  }
  const message = str(rec(error).message);
  // A telling status goes before the error's message, and becomes the reason itself. Otherwise the
  // message has to hint at a refusal: "Against our policy" does, while "Oh" gives undefined.
  if (/block|safety|refus/i.test(str(status) ?? "")) return { blocked: str(status) };
  return { blocked: /safety|block|policy/i.test(message ?? "") ? message : undefined };
}
