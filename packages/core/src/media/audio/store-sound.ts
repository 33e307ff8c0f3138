/*
 * Turns the outcome of one audio generation into a stored file with its facts. storeSound first
 * gets playable bytes from soundFile, reads their length, prices the sound by it, and hands bytes,
 * facts and the asked-for parameters to storeOne. soundFile needs only a download function, so a
 * trial run can get the same playable file without any price or stored facts.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { wavOf } from "../../wav-of.ts";
import type { MadeOne } from "../making/make-one.ts";
import type { MediaDeps } from "../making/maker-deps.ts";
import { type OneCall, storeOne } from "../making/store-one.ts";
import type { MediaResult } from "../media-adapter.ts";
import { listAudioPrice } from "../prices/list-prices.ts";
import { audioCost } from "../prices/media-cost.ts";
import { costOfOne } from "../prices/media-price.ts";
import { audioFacts, checkAudio } from "./audio-facts.ts";
import { AUDIO_EXTENSIONS } from "./audio-types.ts";
import type { AudioFit } from "./fit-audio.ts";
import { isPcm, pcmRate } from "./pcm.ts";

interface Sound {
  /** The words that are said, or what it should sound like. */
  readonly subject: string;
  readonly fit: AudioFit;
  readonly made: MadeOne<"audio">;
}

/** Keeps a sound with what its file tells of it, and what was asked for where the file is silent. */
export async function storeSound(
  deps: Pick<MediaDeps, "blobs" | "database" | "download" | "files" | "settings">,
  call: OneCall & { readonly signal: AbortSignal },
  { subject, fit, made }: Sound,
  { durationMs, now }: { readonly durationMs: number; readonly now: () => number },
): Promise<GeneratedImageMeta> {
  const { model, signal } = call;
  const { job, voiceName, negativePrompt } = fit;
  const { bytes, mime } = await soundFile(deps, made.result, signal, model.personal?.fetch);
  // The file's own length wins over the one asked for, and the price uses it too: a job for 10
  // seconds whose file holds 8 is priced and stored as 8.
  const seconds = audioFacts(bytes).seconds ?? job.seconds;
  const chars = job.kind === "speech" ? subject.length : undefined;
  const cost = costOfOne(deps.settings(), model, made.costUsd, listAudioPrice, (price) =>
    audioCost(price, { chars, seconds }),
  );
  // Several speakers become one text such as "Ann: Aria, Bob: Leo", which goes before the single
  // voice in the facts.
  const speakers = job.speakers?.map(({ name, voice }) => `${name}: ${voice}`).join(", ");
  const facts = {
    kind: "audio" as const,
    ...{ mime, seconds, negativePrompt, durationMs },
    width: 0,
    height: 0,
    audioKind: job.kind,
    prompt: subject,
    voice: speakers ?? voiceName,
    direction: job.direction,
    lyrics: job.lyrics,
    seed: made.result.seed ?? fit.seed,
    ...cost,
  };
  // The job's kind is stored as audioKind, because in the facts kind already says "audio".
  const { kind: audioKind, ...asked } = job;
  const [extension] = AUDIO_EXTENSIONS[mime];
  const params = { audioKind, voiceName, ...asked };
  return storeOne(deps, call, { bytes, extension, facts, params }, now);
}

/** The sound as a file that can be played, wherever the service left it. */
export async function soundFile(
  { download }: Pick<MediaDeps, "download">,
  { bytes: given, url, mime }: Extract<MediaResult, { type: "audio" }>,
  signal: AbortSignal,
  computer?: Parameters<MediaDeps["download"]>[2],
) {
  const sent = given ?? (await download(url, signal, computer));
  // Only samples that came in the answer itself get a WAV header; a download is kept as it
  // arrived. Wrapping must come before checkAudio, whose finding, not the service's type, becomes
  // the mime.
  const bytes = given && isPcm(mime) ? wavOf(sent, pcmRate(mime)) : sent;
  return { bytes, mime: checkAudio(bytes) };
}
