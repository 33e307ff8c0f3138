/*
 * Asks a server for its models and describes what each can do. A strict flavor needs one read of
 * its options and yields at most one model; the others read their lists side by side, and every
 * checkpoint shares the same samplers, schedulers and LoRAs. Traits and default tuning come from
 * the checkpoint's name, by way of checkpointFamily, and are then combined with what the flavor
 * and the server offer.
 */
import type { ImageCapabilities, ImageTuning } from "@velmora/protocol/images";
import { arr, num, rec, str } from "../../loose-values.ts";
import { checkpointFamily, checkpointLabel } from "../catalog/checkpoint-family.ts";
import type { ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { type A1111Flavor, flavorOf } from "./a1111-flavors.ts";
import { pickName } from "./pick-name.ts";

/** Undefined where the server has no such route. */
type Read = (route: string) => Promise<unknown>;

export async function a1111Models(
  instance: ImageInstance,
  read: Read,
): Promise<ListedMediaModel[]> {
  const flavor = flavorOf(instance);
  if (flavor.strict) return drawThingsModel(instance, flavor, await read("options"));
  const [checkpoints, samplers, schedulers, loras] = await Promise.all([
    read("sd-models"),
    read("samplers"),
    flavor.schedulers ? read("schedulers") : undefined,
    read("loras"),
  ]);
  // Schedulers go by label, and by name only if no entry has a label. The LoRA field has to match
  // what promptFields later sends: a path for loraPaths, otherwise the name used in the prompt
  // tag.
  const offers: Offers = {
    samplers: names(samplers, "name"),
    schedulers: names(schedulers, "label") ?? names(schedulers, "name"),
    loras: names(loras, flavor.loraPaths ? "path" : "name"),
  };
  return arr(checkpoints).flatMap((entry) => {
    const { title, model_name } = rec(entry);
    // An empty title gives way to model_name too, hence || and not ??. An entry with neither is
    // left out.
    const name = str(title) || str(model_name);
    return name ? model(instance, name, capabilitiesOf(name, flavor, offers)) : [];
  });
}

type Offers = Pick<ImageCapabilities, "samplers" | "schedulers" | "loras">;

function names(answer: unknown, field: string): string[] | undefined {
  const found = arr(answer).flatMap((entry) => str(rec(entry)[field]) || []);
  return found.length > 0 ? found : undefined;
}

/**
 * "sdxl/sd_xl_base_1.0.safetensors [31e35c80fc]" gets the id "sdxl/sd_xl_base_1.0.safetensors". A
 * name without such an ending is kept whole.
 */
function model(
  instance: ImageInstance,
  name: string,
  capabilities: ImageCapabilities,
): ListedMediaModel {
  // The hash at its end changes with the file, and isn't needed to name it.
  const id = name.replace(/\s*\[[\da-f]{6,}\]\s*$/i, "");
  return listedModel(instance, id, capabilities, "detected", { displayName: checkpointLabel(id) });
}

function capabilitiesOf(name: string, flavor: A1111Flavor, offers: Offers): ImageCapabilities {
  const { defaults, ...traits } = checkpointFamily(name);
  const sampler = pickName(offers.samplers, defaults.sampler);
  const scheduler = pickName(offers.schedulers, defaults.scheduler);
  return {
    ...traits,
    maxCount: flavor.maxCount,
    edit: true,
    mask: flavor.mask,
    maxReferences: 1,
    transparent: false,
    seed: true,
    previews: flavor.progress,
    tunable: true,
    defaults: tuning({ ...defaults, sampler, scheduler }),
    ...offers,
  };
}

/** Without what has no value. */
function tuning({ steps, guidance, sampler, scheduler }: ImageTuning): ImageTuning {
  // Zero steps count as no value, but a guidance of 0 is a real setting and stays.
  return {
    ...(steps && { steps }),
    ...(guidance !== undefined && { guidance }),
    ...(sampler && { sampler }),
    ...(scheduler && { scheduler }),
  };
}

/** Its sizes have to be multiples of this. */
export const DRAW_THINGS_STEP = 64;

/** The app works with the one model that is chosen in it. */
function drawThingsModel(
  instance: ImageInstance,
  flavor: A1111Flavor,
  options: unknown,
): ListedMediaModel[] {
  const { model: name, steps, guidance_scale } = rec(options);
  if (typeof name !== "string" || !name) return [];
  const capabilities = capabilitiesOf(name, flavor, {});
  const { sizes } = checkpointFamily(name);
  // The app's own settings replace the family's defaults as a whole, so no sampler or scheduler is
  // suggested. Steps 12 and guidance_scale 3.5 give just those two.
  const defaults = tuning({ steps: num(steps), guidance: num(guidance_scale) });
  return [
    model(instance, name, {
      ...capabilities,
      sizes: { ...sizes, multiple: DRAW_THINGS_STEP },
      defaults,
    }),
  ];
}
