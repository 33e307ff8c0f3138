/*
 * Turns a made clip into a stored file with its facts, cost and settings. The bytes are fetched if
 * needed and checked, then their headers are read, and the length found there goes into both the
 * price and the stored facts. The fitted wish fills the gaps.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import type { GenerateVideoInput } from "../../tools/generate-media/generate-video-tool.ts";
import type { MadeOne } from "../making/make-one.ts";
import type { MediaDeps } from "../making/maker-deps.ts";
import { type OneCall, storeOne } from "../making/store-one.ts";
import { listVideoPrice } from "../prices/list-prices.ts";
import { videoCost } from "../prices/media-cost.ts";
import { costOfOne } from "../prices/media-price.ts";
import type { VideoFit } from "./fit-video.ts";
import { checkVideo, videoFacts } from "./video-facts.ts";

interface Clip {
  readonly input: GenerateVideoInput;
  readonly fit: VideoFit;
  readonly made: MadeOne<"video">;
}

/** Keeps a clip with what its file tells of it, and what was asked for where the file is silent. */
export async function storeVideo(
  deps: Pick<MediaDeps, "blobs" | "database" | "download" | "files" | "settings">,
  call: OneCall & { readonly signal: AbortSignal },
  { input, fit, made }: Clip,
  { durationMs, now }: { readonly durationMs: number; readonly now: () => number },
): Promise<GeneratedImageMeta> {
  const { model, signal } = call;
  const { result, costUsd } = made;
  // Some results carry the bytes and others only an address, which is fetched with the model's
  // personal fetch where there is one.
  const bytes = result.bytes ?? (await deps.download(result.url, signal, model.personal?.fetch));
  // Throws for an empty, oversized or foreign file, before anything is priced or stored here.
  const mime = checkVideo(bytes);
  const file = videoFacts(bytes);
  const seconds = file.seconds ?? fit.seconds;
  const { resolution, negativePrompt } = fit;
  const cost = costOfOne(deps.settings(), model, costUsd, listVideoPrice, (price) =>
    videoCost(price, seconds, resolution),
  );
  // An unknown size is 0 in the file's facts, hence `||`; an unknown frame rate is undefined,
  // hence `??`.
  const facts = {
    kind: "video" as const,
    ...{ mime, seconds, negativePrompt, durationMs },
    width: file.width || fit.width || 0,
    height: file.height || fit.height || 0,
    fps: file.fps ?? fit.fps,
    audio: file.audio,
    prompt: input.prompt,
    seed: result.seed ?? fit.seed,
    ...cost,
  };
  // These keep what was sent or asked for, so their seconds may differ from those in the facts.
  const params = {
    aspectRatio: input.aspect_ratio,
    ...{ resolution, seconds: fit.seconds, fps: fit.fps, audio: fit.audio },
    firstFrame: input.first_frame !== undefined,
    lastFrame: input.last_frame !== undefined,
  };
  const extension = mime === "video/webm" ? "webm" : "mp4";
  return storeOne(deps, call, { bytes, extension, facts, params }, now);
}
