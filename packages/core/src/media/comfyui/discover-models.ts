/*
 * Turns a server's node info into the list of models to offer, without calling the server itself.
 * The choices of the loader nodes name the files, a file's name suggests its family, and the file
 * stays only if the nodes and companions for that family's recipe are there. What remains is
 * sorted by family and described with capabilities cut to what the server offers. Workflows follow
 * at the end.
 */
import type { ImageCapabilities, ImageTuning } from "@velmora/protocol/images";
import type { ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { type ComfyFamily, detectFamily, FAMILIES, type ModelSource } from "./families.ts";
import { stackFor } from "./model-stack.ts";
import { choices, type NodeInfo } from "./node-info.ts";
import { workflowCapabilities } from "./workflow-capabilities.ts";
import { workflowModelId } from "./workflow-id.ts";

/** What discovery, the recipes for pictures and those for sounds want to know of a server. */
export const DISCOVERY_NODES: readonly string[] = [
  "CheckpointLoaderSimple",
  "UNETLoader",
  "CLIPLoader",
  "DualCLIPLoader",
  "TripleCLIPLoader",
  "VAELoader",
  "LoraLoader",
  "KSampler",
  "KSamplerSelect",
  "EmptySD3LatentImage",
  "EmptyFlux2LatentImage",
  "ModelSamplingAuraFlow",
  "ModelSamplingSD3",
  "FluxGuidance",
  "ConditioningZeroOut",
  "Flux2Scheduler",
  "CFGGuider",
  "SamplerCustomAdvanced",
  "RandomNoise",
  "ReferenceLatent",
  "FaceDetailer",
  "UltralyticsDetectorProvider",
  "EmptyLatentAudio",
  "ConditioningStableAudio",
  "VAEDecodeAudio",
  "PreviewAudio",
  "CLIPTextEncode",
  "TextEncodeAceStepAudio",
  "EmptyAceStepLatentAudio",
];

/** The models that the server can run by a recipe, and after them the provider's workflows. */
export function discoverModels(instance: ImageInstance, info: NodeInfo): ListedMediaModel[] {
  const candidates = [
    ...checkpoints(info).map((file) => ({ file, source: "checkpoint" as const })),
    ...diffusionModels(info).map((file) => ({ file, source: "unet" as const })),
  ].flatMap(({ file, source }) => {
    const family = detectFamily(file, source);
    // Three conditions in turn: a known family, all of its node classes on the server, and a stack
    // for this very file. A miss returns an empty array, which flatMap drops.
    const isRunnable =
      family?.needs.every((node) => info.has(node)) && stackFor(family.id, file, source, info);
    return isRunnable ? { file, family } : [];
  });
  // The outer loop sets the order: a Z-Image file comes before an SD 1.5 checkpoint even if the
  // server names it later. Comparing by identity works because detectFamily returns the entries of
  // FAMILIES themselves.
  const models = FAMILIES.flatMap((family) =>
    candidates
      .filter((candidate) => candidate.family === family)
      .map(({ file }) =>
        listedModel(instance, file, capabilities(family, file, info), "detected", {
          displayName: displayName(file),
          description: family.label,
        }),
      ),
  );
  const samplers = choices(info.get("KSampler"), "sampler_name");
  const workflows = instance.workflows.map((workflow) =>
    listedModel(
      instance,
      workflowModelId(workflow),
      workflowCapabilities(workflow, samplers),
      "detected",
      { displayName: workflow.name },
    ),
  );
  return [...models, ...workflows];
}

/** Undefined for a file that the server doesn't have any more. */
export function sourceOf(file: string, info: NodeInfo): ModelSource | undefined {
  // Checkpoints are asked first, so a name that is in both lists counts as a checkpoint.
  if (checkpoints(info).includes(file)) return "checkpoint";
  return diffusionModels(info).includes(file) ? "unet" : undefined;
}

export const checkpoints = (info: NodeInfo) =>
  choices(info.get("CheckpointLoaderSimple"), "ckpt_name");

const diffusionModels = (info: NodeInfo) => choices(info.get("UNETLoader"), "unet_name");

function displayName(file: string): string {
  // Cuts folders with either kind of slash, then one known ending. `xl\painter.v2.safetensors`
  // becomes `painter.v2`, whose last dot survives because `.v2` is no known ending.
  const name = file.replace(/^.*[/\\]/s, "").replace(/\.(?:safetensors|sft|ckpt|pt|pth|bin)$/i, "");
  if (/z[-_ ]?image[-_ ]?turbo/i.test(name)) return "Z-Image Turbo";
  // The size is optional: `flux-2-klein-4b-fp8` gives "FLUX.2 Klein 4B", and a name without a
  // number right after "klein" gives "FLUX.2 Klein".
  const klein = /flux[-_. ]?2[-_ ]?klein(?:[-_ ]?(\d+)b)?/i.exec(name);
  if (!klein) return name;
  return klein[1] ? `FLUX.2 Klein ${klein[1]}B` : "FLUX.2 Klein";
}

function capabilities(family: ComfyFamily, file: string, info: NodeInfo): ImageCapabilities {
  const { id, promptStyle, negativePrompt, sizes, mask, maxReferences } = family;
  const sampling = samplingChoices(info);
  const loras = choices(info.get("LoraLoader"), "lora_name");
  // The FLUX.2 recipe feeds its pictures in through ReferenceLatent. That node isn't among the
  // family's needs, so a server without it still lists the model, but with no editing and no
  // references.
  const edit = id !== "flux2" || info.has("ReferenceLatent");
  return {
    family: id,
    promptStyle,
    negativePrompt,
    sizes,
    maxCount: 4,
    edit,
    mask,
    maxReferences: edit ? maxReferences : 0,
    transparent: false,
    seed: true,
    previews: true,
    tunable: true,
    defaults: defaultsOf(family, file, sampling),
    ...sampling,
    ...(loras.length > 0 && { loras }),
  };
}

type SamplingChoices = Pick<ImageCapabilities, "samplers" | "schedulers">;

/** Absent where the server tells none. */
export function samplingChoices(info: NodeInfo): SamplingChoices {
  const samplers = choices(info.get("KSampler"), "sampler_name");
  const schedulers = choices(info.get("KSampler"), "scheduler");
  // An empty list is left out altogether, which defaultsOf takes as "unknown" and not as "nothing
  // is supported".
  return { ...(samplers.length > 0 && { samplers }), ...(schedulers.length > 0 && { schedulers }) };
}

function defaultsOf(
  { id, defaults }: ComfyFamily,
  file: string,
  { samplers, schedulers }: SamplingChoices,
): ImageTuning {
  const { sampler, scheduler } = defaults;
  // Later spreads win, and a spread of `false` adds nothing. A FLUX.1 file with "schnell" in its
  // name thus gets 4 steps in place of 20, and a Klein base file 20 steps and guidance 5 in place
  // of 4 and 1. The comparison with `false` matters: a missing list keeps the family's sampler,
  // while a list that lacks it, say `res_multistep`, leads to `euler`.
  return {
    ...defaults,
    ...(id === "flux" && /schnell/i.test(file) && { steps: 4 }),
    ...(id === "flux2" && /klein[-_ ]?base/i.test(file) && { steps: 20, guidance: 5 }),
    sampler: samplers?.includes(sampler) === false ? "euler" : sampler,
    scheduler: schedulers?.includes(scheduler) === false ? "simple" : scheduler,
  };
}
