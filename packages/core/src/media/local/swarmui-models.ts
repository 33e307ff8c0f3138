/*
 * Asks a SwarmUI server for its models and works out what each can do. The lists of models,
 * parameters and LoRAs are read together, and a list that can't be read counts as empty. The
 * parameters tell whether a model's class makes clips; such models get video capabilities, and the
 * others get picture capabilities with the samplers, schedulers and LoRAs that the server offers.
 * The same listing also finds the picture model that a clip from a picture starts with.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { arr, num, rec, str, strings } from "../../loose-values.ts";
import { checkpointFamily, checkpointLabel } from "../catalog/checkpoint-family.ts";
import { hostedVideo } from "../hosted/hosted-video.ts";
import type { ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { pickName } from "./pick-name.ts";
import type { SwarmServer } from "./swarmui-server.ts";

type Answer = Readonly<Record<string, unknown>>;

/** The frame rate of a clip for which nobody asked for one. */
export const FPS = 24;
const MAX_COUNT = 4;
const MODEL_FOLDER_DEPTH = 8;

export async function swarmModels(
  server: SwarmServer,
  signal?: AbortSignal,
): Promise<ListedMediaModel[]> {
  // Whether the server answers at all is for the health check to say.
  const read = (route: string, body: object): Promise<Answer> =>
    server.call(route, body, signal).catch(() => ({}));
  const files = (subtype: string) =>
    read("ListModels", { path: "", depth: MODEL_FOLDER_DEPTH, subtype });
  const [models, params, loras] = await Promise.all([
    files("Stable-Diffusion"),
    read("ListT2IParams", {}),
    files("LoRA"),
  ]);
  // Worked out once, because these belong to the server and are the same for all of its picture
  // models.
  const offers: Offers = {
    samplers: valuesOf(params, "sampler"),
    schedulers: valuesOf(params, "scheduler"),
    loras: filled(arr(loras.files).flatMap((file) => str(rec(file).name) || [])),
  };
  return arr(models.files)
    .map(rec)
    .flatMap((model) => {
      const { name, title, is_supported_model_format, is_negative_embedding } = model;
      if (typeof name !== "string" || !name) return [];
      // Compared with the exact booleans, so a model for which the server leaves these out stays
      // in the list.
      if (is_supported_model_format === false || is_negative_embedding === true) return [];
      const kind = videoKind(params, str(model.architecture) ?? "");
      const capabilities = kind
        ? swarmVideoCapabilities(model, kind)
        : imageCapabilities(model, name, offers);
      // An empty title also falls back to a label made from the name, as "a/dream.safetensors"
      // becomes "dream".
      const displayName = str(title) || checkpointLabel(name);
      return listedModel(server.instance, name, capabilities, "detected", { displayName });
    });
}

/** The first model that makes pictures. */
export async function swarmImageModel(server: SwarmServer, signal: AbortSignal): Promise<string> {
  const models = await swarmModels(server, signal);
  // The order is the server's own. Since a failed listing is empty, it ends in the same error as a
  // server without picture models.
  const found = models.find(({ capabilities }) => capabilities.output !== "video");
  if (found) return found.modelId;
  const { name } = server.instance;
  throw new Error(`To make a clip from a picture, ${name} also needs a model for pictures.`);
}

type Offers = Pick<ImageCapabilities, "samplers" | "schedulers" | "loras">;

/**
 * Undefined stands for "nothing to choose from", so that no empty list is offered.
 */
const filled = (names: string[]) => (names.length > 0 ? names : undefined);

/** What a parameter can be; what people read of a value comes after three slashes. */
function valuesOf({ list }: Answer, id: string): string[] | undefined {
  const { values } =
    arr(list)
      .map(rec)
      .find((param) => param.id === id) ?? {};
  // "dpmpp_2m///DPM++ 2M" becomes "dpmpp_2m", the part that is sent back in a job.
  return filled(strings(values).map((value) => value.replace(/\/\/\/.*$/s, "")));
}

/**
 * What a clip can start from: a text, a picture, or either. The last frame is a picture to end on.
 */
interface VideoKind {
  readonly text: boolean;
  readonly image: boolean;
  readonly lastFrame: boolean;
}

/** Undefined for models that make pictures. */
function videoKind(params: Answer, architecture: string): VideoKind | undefined {
  // Two lookups: the architecture leads to its compatibility class, and that class holds the
  // flags. A gap in either leaves both flags false, and the model counts as one for pictures.
  const { compat_class } = rec(rec(params.model_classes)[architecture]);
  const flags = rec(rec(params.model_compat_classes)[str(compat_class) ?? ""]);
  const [text, image] = [flags.is_text2video === true, flags.is_image2video === true];
  return text || image ? { text, image, lastFrame: /flf2v|ltx/i.test(architecture) } : undefined;
}

/** The side of a square as large as the pictures that the model was trained on. */
function baseSide({ standard_width, standard_height }: Answer): number | undefined {
  // A side that is missing or negative counts as 0 and so gives no base. 1024 by 576 has the area
  // of a square of 768.
  const area = Math.max(0, num(standard_width) ?? 0) * Math.max(0, num(standard_height) ?? 0);
  return area > 0 ? Math.round(Math.sqrt(area)) : undefined;
}

function imageCapabilities(model: Answer, name: string, offers: Offers): ImageCapabilities {
  const { defaults, sizes, ...traits } = checkpointFamily(
    `${str(model.architecture) ?? ""} ${name}`,
  );
  // The family's default is turned into the server's spelling of it, or into undefined if the
  // server doesn't list it, so a job isn't sent with a default the server doesn't name.
  const sampler = pickName(offers.samplers, defaults.sampler);
  const scheduler = pickName(offers.schedulers, defaults.scheduler);
  return {
    ...traits,
    sizes: { ...sizes, base: baseSide(model) ?? sizes.base },
    maxCount: MAX_COUNT,
    edit: true,
    mask: true,
    maxReferences: 1,
    transparent: false,
    seed: true,
    previews: true,
    tunable: true,
    defaults: { ...defaults, sampler, scheduler },
    ...offers,
  };
}

function swarmVideoCapabilities(
  model: Answer,
  { text, image, lastFrame }: VideoKind,
): ImageCapabilities {
  // A first frame is required only of models that can't start from text. Without a frame rate in
  // the job, the payload counts frames with the same FPS as is named here.
  const video = hostedVideo({
    family: "swarm-video",
    ratios: [],
    durations: { kind: "range", min: 1, max: 10, step: 1 },
    defaultSeconds: 3,
    defaultFps: FPS,
    firstFrame: image,
    lastFrame,
    firstFrameRequired: image && !text,
    audio: "none",
    seed: true,
    negativePrompt: true,
  });
  const base = baseSide(model) ?? 640;
  // The sizes and previews come after the spread, so they replace whatever the hosted defaults say
  // of them.
  return {
    ...video,
    sizes: { kind: "free", min: 256, max: 1920, multiple: 16, base },
    previews: true,
  };
}
