/*
 * Tries a provider from end to end with one tiny job. It lists the models, picks one that makes
 * audio, fits a short text to it, reads the adapter's events to their end and puts the resulting
 * file into the blob store. A missing model or a missing sound reaches the caller as a thrown
 * error.
 */
import type { ImageProviderDraft } from "@velmora/protocol/images";
import type { Clock } from "../../clock.ts";
import type { MediaDeps } from "../making/maker-deps.ts";
import type { ImageFinish, MediaResult } from "../media-adapter.ts";
import { audioFacts } from "./audio-facts.ts";
import { fitAudio } from "./fit-audio.ts";
import { soundFile } from "./store-sound.ts";

const LISTING_TIMEOUT_MS = 20_000;
const JOB_TIMEOUT_MS = 5 * 60_000;

const SUBJECTS = {
  speech: "Hello! This is a short test of how this voice sounds.",
  music: "A calm, warm piano melody",
  sound: "A single soft knock on a wooden door",
} as const;

/** Makes one short sound, so that an admin hears whether a provider works. Only its file is kept. */
export async function trySound(
  { registry, blobs, download }: Pick<MediaDeps, "blobs" | "download" | "registry">,
  draft: ImageProviderDraft,
  modelId: string | undefined,
  clock: Pick<Clock, "now" | "timeout">,
) {
  const start = clock.now();
  const { adapter } = await registry.draftAdapter(draft);
  const models = (await adapter.listModels(clock.timeout(LISTING_TIMEOUT_MS))).filter(
    ({ capabilities }) => capabilities.output === "audio",
  );
  // An id that is absent or not among the audio models falls back to the first of them, and that
  // model's first kind then chooses the text.
  const model = models.find((each) => each.modelId === modelId) ?? models[0];
  const kind = model?.capabilities.audio?.kinds[0];
  if (!model || !kind) throw new Error(`${draft.name} has no sound models to try.`);

  const { capabilities } = model;
  const text = SUBJECTS[kind];
  const isMusic = kind === "music";
  const seconds = isMusic ? 5 : 2;
  // The 5 or 2 seconds are only a wish: what fitAudio makes of them is what is sent.
  const { voice, seconds: fitted } = fitAudio(capabilities, { kind, text, seconds }).job;
  // One limit of five minutes covers both the generation and the download in soundFile; the
  // listing has its own 20 seconds.
  const signal = clock.timeout(JOB_TIMEOUT_MS);
  let sound: Extract<MediaResult, { type: "audio" }> | undefined;
  let finish: ImageFinish | undefined;
  for await (const event of adapter.generate({
    model: model.modelId,
    prompt: text,
    count: 1,
    quality: "draft",
    references: [],
    tuning: {},
    loras: [],
    ...{ capabilities, signal },
    audio: { kind, voice, seconds: fitted, ...(isMusic && { instrumental: true }) },
  })) {
    // The first sound is kept, but the loop reads on, since a later finish event may hold the
    // error that explains why there is none.
    if (event.type === "audio") sound ??= event;
    if (event.type === "finish") finish = event;
  }
  if (!sound) {
    const error = finish && "error" in finish ? finish.error.message : undefined;
    throw new Error(error ?? `${draft.name} made no sound.`);
  }
  const { bytes, mime } = await soundFile({ download }, sound, signal);
  const { sha256: blob } = await blobs.put(bytes, mime);
  // A length that the file doesn't tell becomes null, which stays in JSON where undefined would
  // drop out.
  const { seconds: length = null } = audioFacts(bytes);
  return { blob, mime, seconds: length, kind, text, durationMs: clock.now() - start };
}
