/** What the names of node classes tell of their part in a workflow. */

/** Not the nodes that only pick a sampler for another one. */
export const SAMPLER = /KSampler(?!Select)|SamplerCustom/;

const SAVES_IMAGE = /^(?:Save|Preview)Image/;
const SAVES_VIDEO = /^(?:SaveVideo|SaveWEBM|VHS_VideoCombine)$/;
const SAVES_AUDIO = /^(?:SaveAudio(?:MP3|Opus|Advanced)?|PreviewAudio)$/;

export type WorkflowOutput = "image" | "video" | "audio";

/** What a node saves, if it saves anything. */
export function savedBy(className: string): WorkflowOutput | undefined {
  if (SAVES_IMAGE.test(className)) return "image";
  if (SAVES_VIDEO.test(className)) return "video";
  return SAVES_AUDIO.test(className) ? "audio" : undefined;
}

/** A node that says how large and how long a result becomes. */
export const isEmptyLatent = (className: string): boolean =>
  /^Empty.*Latent|ToVideo$/.test(className);
