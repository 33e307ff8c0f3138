/*
 * Turns the server's answer about its models into a list with what each model can do.
 * `invokeAiModels` drops entries that the graph can't run, and `capabilitiesOf` joins what is
 * known of a family of checkpoints with the settings that the model brings along. The model's own
 * settings go before those of its family.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { arr, num, rec, str } from "../../loose-values.ts";
import { checkpointFamily, checkpointLabel } from "../catalog/checkpoint-family.ts";
import type { ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";

const MAX_COUNT = 4;
export const FALLBACK_SCHEDULER = "euler";

const SCHEDULERS = [
  ...["ddim", "ddpm", "deis", "deis_k", "lms", "lms_k", "pndm", "heun", "heun_k"],
  ...["euler", "euler_k", "euler_a", "kdpm_2", "kdpm_2_k", "kdpm_2_a", "kdpm_2_a_k"],
  ...["dpmpp_2s", "dpmpp_2s_k", "dpmpp_2m", "dpmpp_2m_k", "dpmpp_2m_sde", "dpmpp_2m_sde_k"],
  ...["dpmpp_3m", "dpmpp_3m_k", "dpmpp_sde", "dpmpp_sde_k", "er_sde", "unipc", "unipc_k"],
  ...["lcm", "tcd"],
];

/** By the samplers that families of checkpoints are known to do well with. */
const SCHEDULER_FOR_SAMPLER: Readonly<Record<string, string>> = {
  "DPM++ 2M": "dpmpp_2m_k",
  "DPM++ 2M SDE": "dpmpp_2m_sde_k",
  "DPM++ SDE": "dpmpp_sde",
  "Euler a": "euler_a",
};

interface Base {
  /** Makes a model's name tell its base. */
  readonly label: string;
  /** A name may promise what its base can't be. */
  readonly families: readonly string[];
}

/** The graph is made for these alone. */
const BASES: Readonly<Record<string, Base>> = {
  "sd-1": { label: "", families: ["sd15", "sd15-distilled"] },
  "sd-2": { label: "sd2", families: ["sd2", "sd-turbo"] },
  sdxl: { label: "sdxl", families: ["sdxl", "sdxl-distilled"] },
};

/** These also want a mask or a depth map. */
const NEEDS_MORE: readonly unknown[] = ["inpaint", "depth"];

export function invokeAiModels(instance: ImageInstance, answer: unknown): ListedMediaModel[] {
  return arr(rec(answer).models)
    .map(rec)
    .flatMap((model) => {
      const key = str(model.key);
      const base = BASES[str(model.base) ?? ""];
      // An unknown base such as "flux" isn't in the table and drops out here, as does a model
      // without a key, which couldn't be asked for later.
      if (!key || !base || NEEDS_MORE.includes(model.variant)) return [];
      const name = str(model.name) || checkpointLabel(key);
      const capabilities = capabilitiesOf(base, name, rec(model.default_settings));
      const told = { displayName: name, description: str(model.description) };
      return listedModel(instance, key, capabilities, "detected", told);
    });
}

function capabilitiesOf(
  { label, families }: Base,
  name: string,
  own: Readonly<Record<string, unknown>>,
): ImageCapabilities {
  // An "sd-1" model called "Dream XL" is looked up as " Dream XL". If that gives a family that its
  // base can't have, the label alone decides, and the model counts as "sd15".
  const named = checkpointFamily(`${label} ${name}`);
  const { defaults, ...traits } = families.includes(named.family) ? named : checkpointFamily(label);
  // Zero steps fall back to the default, but a guidance of 0 is kept as a real setting.
  const steps = num(own.steps) || defaults.steps;
  const guidance = num(own.cfg_scale) ?? defaults.guidance;
  const usual = SCHEDULER_FOR_SAMPLER[defaults.sampler ?? ""] ?? FALLBACK_SCHEDULER;
  return {
    ...traits,
    maxCount: MAX_COUNT,
    edit: true,
    mask: false,
    maxReferences: 1,
    transparent: false,
    seed: true,
    tunable: true,
    previews: false,
    defaults: { steps, guidance, sampler: str(own.scheduler) || usual },
    samplers: [...SCHEDULERS],
  };
}
