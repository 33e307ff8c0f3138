/*
 * Sets up a trial ComfyUI server for tests, together with an adapter that is connected to it. The
 * fake server is started first, because the instance needs its URL and the adapter needs the
 * instance. All three parts are returned, so a test can act through the adapter and look at what
 * the server got.
 */
import { type ComfyScript, ComfyUi } from "@velmora/testkit/media-server/comfyui";
import { madeInstance } from "../made-media.ts";
import type { ImageInstance } from "../media-adapter.ts";
import { openSocket } from "../requests/open-socket.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { createComfyUi } from "./comfyui.ts";
import { type ComfyTiming, TIMING } from "./follow-job.ts";

/**
 * Waits of milliseconds let tests of silent or stalled jobs end quickly; the other timings stay as
 * they are.
 */
export const QUICK: ComfyTiming = { ...TIMING, silenceMs: 40, pollMs: 10, stallMs: 60 };

/** For tests: what a server needs for models of every kind. */
export const EVERYTHING = {
  checkpoints: [
    "photo_xl.safetensors",
    "anime_v1-5.ckpt",
    "xl_lightning.safetensors",
    "sd3_medium.safetensors",
    "stable_audio_open.safetensors",
    "ACE-Step-v1-3.5B-fp16.safetensors",
  ],
  unets: [
    "flux1-schnell.sft",
    "z_image_turbo.safetensors",
    "flux2-klein-9b.safetensors",
    "wan2.2.safetensors",
  ],
  encoders: [
    "clip_l.safetensors",
    "clip_g.safetensors",
    "t5-base.safetensors",
    "qwen_3_4b.safetensors",
    "qwen_3_8b.safetensors",
  ],
  kinds: ["flux", "flux2", "lumina2", "stable_audio"],
  vaes: ["flux2-vae.safetensors", "ae.safetensors"],
  loras: ["ink.safetensors", "fog.safetensors"],
  samplers: "euler dpmpp_2m dpmpp_2m_sde dpmpp_sde dpmpp_3m_sde res_multistep".split(" "),
  schedulers: "simple karras sgm_uniform exponential".split(" "),
  detectors: ["hand.pt", "Face_yolo.pt"],
};

/**
 * A script with its own `choices` replaces the whole of EVERYTHING, as the spread is shallow.
 */
export async function trialComfy(script: ComfyScript = {}, more: Partial<ImageInstance> = {}) {
  const comfy = new ComfyUi({ choices: EVERYTHING, ...script });
  const server = await trialMediaServer(comfy);
  const instance = madeInstance("comfyui", server.url, more);
  const adapter = createComfyUi(instance, { fetch, socket: openSocket }, QUICK);
  return { comfy, server, adapter };
}
