import type { ImageInstance } from "../media-adapter.ts";

/** How the servers differ that speak the API of AUTOMATIC1111. */
export interface A1111Flavor {
  /** It tells how a job gets on. */
  readonly progress: boolean;
  /** Jobs carry a key, by which their progress is asked for. */
  readonly genkey: boolean;
  readonly interrupt: boolean;
  /** A request says which checkpoint it is for. */
  readonly checkpoints: boolean;
  readonly schedulers: boolean;
  /** It can unload its checkpoint, and load it again. */
  readonly free: boolean;
  /** What it has unloaded stays so until it is told to load it. */
  readonly reload?: true;
  readonly maxCount: number;
  readonly mask: boolean;
  /** LoRAs are named by their files, and not in the prompt. */
  readonly loraPaths?: true;
  /** It knows nothing but jobs and its own settings. */
  readonly strict?: true;
  /** What to do when it has no such API. */
  readonly apiOff: string;
}

const WEBUI: A1111Flavor = {
  progress: true,
  genkey: false,
  interrupt: true,
  checkpoints: true,
  schedulers: true,
  free: true,
  maxCount: 4,
  mask: true,
  apiOff: "Start it with --api.",
};

const FLAVORS: Readonly<Record<string, A1111Flavor>> = {
  a1111: { ...WEBUI, reload: true },
  sdnext: {
    ...WEBUI,
    // Its list of schedulers only repeats the samplers.
    schedulers: false,
    apiOff: "Check the address: SD.Next always has its API on.",
  },
  koboldcpp: {
    ...WEBUI,
    genkey: true,
    // It stops a job by itself when the connection closes.
    interrupt: false,
    checkpoints: false,
    free: false,
    maxCount: 1,
    apiOff: "Start it with an image model loaded.",
  },
  "sd-server": {
    ...WEBUI,
    interrupt: false,
    checkpoints: false,
    // A model that was chosen on its command line wouldn't come back.
    free: false,
    loraPaths: true,
    apiOff: "Update stable-diffusion.cpp: this sd-server has no /sdapi/v1 routes.",
  },
  drawthings: {
    ...WEBUI,
    progress: false,
    interrupt: false,
    checkpoints: false,
    schedulers: false,
    free: false,
    mask: false,
    strict: true,
    apiOff: "Turn on the API Server in the app, with HTTP as the protocol.",
  },
};

export const flavorOf = ({ preset = "" }: Pick<ImageInstance, "preset">) =>
  FLAVORS[preset] ?? WEBUI;
