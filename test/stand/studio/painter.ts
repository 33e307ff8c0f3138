/*
 * Imitates an image server: it lists a model and a sampler, reports progress and paints pictures
 * from `drawnScene`. A paint request first counts through `STEPS` and keeps its state in `#job`,
 * which progress requests read in the meantime. `stepMs` and `waitsAt` are read again in every
 * round, so whoever holds the painter can slow, halt or release a running job. Only then are the
 * final pictures rendered.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { LoggedMediaRequest, MediaService } from "@velmora/testkit/media-server/media-server";
import sharp from "sharp";
import { drawnScene } from "./drawn-scene.ts";

const STEPS = 20;
const PREVIEW_SIDE = 256;

interface Job {
  step: number;
  readonly preview: string;
}

/** A server with the API of AUTOMATIC1111 that draws something to look at, as slowly as is asked. */
export class Painter implements MediaService {
  /** How long a step takes: with 0 there is nothing to watch. */
  stepMs = 0;
  /** A step that it doesn't go beyond for now. */
  waitsAt: number | undefined;
  /**
   * Set only while steps are being counted; without it, progress is reported as zero with no jobs.
   */
  #job: Job | undefined;

  async answer({ method, url, json = {}, signal }: LoggedMediaRequest): Promise<Response> {
    const route = url.pathname.replace("/sdapi/v1/", "");
    if (method === "GET") {
      if (route === "sd-models") return Response.json([{ title: "sd_xl_base_1.0.safetensors" }]);
      if (route === "samplers") return Response.json([{ name: "Euler a" }]);
      if (route === "progress") return Response.json(this.#progress());
      return Response.json([]);
    }
    if (route !== "txt2img" && route !== "img2img") return Response.json(null);
    return this.#paint(json, signal);
  }

  #progress() {
    if (!this.#job) return { progress: 0, state: { job_count: 0 } };
    const { step, preview } = this.#job;
    // With `stepMs` at 500, step 5 of 20 gives a progress of 0.25 and 7.5 seconds left.
    return {
      progress: step / STEPS,
      eta_relative: ((STEPS - step) * this.stepMs) / 1000,
      state: { job_count: 1, sampling_step: step, sampling_steps: STEPS },
      current_image: preview,
    };
  }

  async #paint(fields: Readonly<Record<string, unknown>>, signal: AbortSignal): Promise<Response> {
    const { prompt, batch_size, init_images, mask } = fields;
    const [width, height] = [Number(fields.width), Number(fields.height)];
    // The picture's number is part of the text, so the pictures of one batch differ. The preview
    // uses number 0 and thus shows the first of them.
    const scene = (at: number) => Buffer.from(drawnScene(`${prompt} ${at}`, width, height));
    const small = await sharp(scene(0)).resize(PREVIEW_SIDE).jpeg().toBuffer();
    this.#job = { step: 0, preview: small.toString("base64") };
    while (this.#job.step < STEPS && !signal.aborted) {
      // At the step in `waitsAt` the loop looks again every 10 ms without counting, until that
      // field changes or the request is aborted. With no wait and `stepMs` at 0 it runs through
      // without yielding, so no progress request gets in between.
      const waits = this.#job.step === this.waitsAt;
      if (waits || this.stepMs > 0) await sleep(waits ? 10 : this.stepMs);
      if (!waits) this.#job.step += 1;
    }
    this.#job = undefined;
    const [original] = Array.isArray(init_images) ? init_images : [];
    const images = await Promise.all(
      Array.from({ length: Number(batch_size) }, async (_, at) => {
        const fresh = await sharp(scene(at)).png().toBuffer();
        const picture =
          typeof original === "string" && typeof mask === "string"
            ? await changedArea(fromBase64(original), fresh, fromBase64(mask))
            : fresh;
        return picture.toString("base64");
      }),
    );
    return Response.json({ images });
  }
}

/**
 * Takes data URLs and bare base64 alike: without a comma `indexOf` gives -1, and the slice starts
 * at 0.
 */
const fromBase64 = (text: string) => Buffer.from(text.slice(text.indexOf(",") + 1), "base64");

/** The original, with the new picture where the mask is white. */
async function changedArea(original: Buffer, fresh: Buffer, mask: Buffer): Promise<Buffer> {
  const { width, height } = await sharp(original).metadata();
  const size = { width, height, fit: "fill" } as const;
  // The mask's brightness becomes the alpha channel of the new picture: white covers the original,
  // black lets it show, grey blends. Mask and picture are both stretched to the original's size
  // first, because joined channels must have equal dimensions.
  const alpha = await sharp(mask).resize(size).greyscale().extractChannel(0).toBuffer();
  const part = await sharp(fresh).resize(size).removeAlpha().joinChannel(alpha).png().toBuffer();
  return sharp(original)
    .composite([{ input: part }])
    .png()
    .toBuffer();
}
