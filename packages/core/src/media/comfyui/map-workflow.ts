/*
 * Works out which node and input of a foreign graph hold the prompt, seed, size and other
 * settings. It picks the node that saves the result, collects everything that leads to it, and
 * walks back to the first sampling pass. The settings are read from that sampler and the nodes
 * beside it, the texts are traced through the conditioning, and the size comes from the empty
 * latent. Only a missing output or prompt makes it refuse the workflow; any other place that isn't
 * found is left out of the map.
 */
import type { ImageWorkflow, ImageWorkflowInput } from "@velmora/protocol/images";
import {
  ancestors,
  type ComfyGraph,
  classOf,
  firstLiteral,
  inputsOf,
  linkedNode,
  literal,
  sourceNode,
  valueAt,
} from "./comfy-graph.ts";
import { isEmptyLatent, SAMPLER, savedBy } from "./node-classes.ts";
import { WorkflowRefused } from "./workflow-refused.ts";

export type WorkflowMap = ImageWorkflow["map"];

/**
 * The node and the name of its input where a value stands, not the value itself.
 */
type Place = ImageWorkflowInput | undefined;

/**
 * Finds where a graph of somebody else takes its values, by going back from the node that saves the
 * result. What isn't found stays as the workflow has it.
 */
export function mapWorkflow(graph: ComfyGraph): WorkflowMap {
  const output = findOutput(graph);
  const upstream = ancestors(graph, output);
  const { sampler, latent } = firstPass(graph, upstream);
  const settings = samplerSettings(graph, sampler);
  const prompt = traceText(graph, settings.positive, "positive");
  if (!prompt) {
    throw new WorkflowRefused(
      "Velmora couldn't find the prompt in this workflow: nothing with text leads to the sampler's positive input.",
    );
  }
  const negative = traceText(graph, settings.negative, "negative");
  const { seed, steps, guidance, sampler: samplerName, scheduler } = settings;
  const kind = savedBy(classOf(graph, output));
  // The node that takes lyrics. It is looked for only in audio workflows, where it can also supply
  // the seed.
  const singer =
    kind === "audio" ? upstream.find((id) => "lyrics" in inputsOf(graph, id)) : undefined;
  return withoutGaps({
    prompt,
    negative: isSame(negative, prompt) ? undefined : negative,
    seed: seed ?? firstLiteral(graph, singer, ["seed"]),
    steps,
    guidance,
    sampler: samplerName,
    scheduler,
    ...(kind !== "audio" && picturePlaces(graph, upstream, kind === "video" ? latent : undefined)),
    width: firstLiteral(graph, latent, ["width"]),
    height: firstLiteral(graph, latent, ["height"]),
    count: kind === "image" ? firstLiteral(graph, latent, ["batch_size"]) : undefined,
    ...(kind === "video" && {
      frames: firstLiteral(graph, latent, ["length", "frames"]),
      fps: frameRate(graph, [output, ...upstream]),
    }),
    ...(kind === "audio" && {
      seconds: firstLiteral(graph, latent, ["seconds"]),
      lyrics: firstLiteral(graph, singer, ["lyrics"]),
    }),
    output,
  });
}

/**
 * When one text node feeds both sides of the sampler, it counts as the prompt alone. Otherwise a
 * negative text would overwrite the prompt.
 */
const isSame = (a: Place, b: Place) => a?.node === b?.node && a?.input === b?.input;

function withoutGaps(map: { readonly [Name in keyof WorkflowMap]: WorkflowMap[Name] }) {
  const places = Object.entries(map).filter(([, place]) => place !== undefined);
  // The prompt is named again because the type of the rebuilt object no longer shows that it is
  // there.
  return { ...Object.fromEntries(places), prompt: map.prompt };
}

/** The node after the most samplers; one that saves for good rather than a preview. */
function findOutput(graph: ComfyGraph): string {
  let best: { readonly id: string; readonly score: number } | undefined;
  for (const id of Object.keys(graph)) {
    const className = classOf(graph, id);
    if (!savedBy(className)) continue;
    const samplers = ancestors(graph, id).filter((node) => SAMPLER.test(classOf(graph, node)));
    // The bonus for saving only breaks ties between equal numbers of samplers. A preview after two
    // samplers scores 4 and beats a SaveImage after one with 3, but loses to a SaveImage after two
    // with 5.
    const score = 2 * samplers.length + (className.startsWith("Save") ? 1 : 0);
    // A node without a sampler before it is never chosen. On equal scores the earlier one in the
    // graph stays.
    if (samplers.length > 0 && score > (best?.score ?? 0)) best = { id, score };
  }
  if (best) return best.id;
  throw new WorkflowRefused(
    "This workflow has no SaveImage, PreviewImage, SaveVideo, SaveWEBM, VHS_VideoCombine, SaveAudio or PreviewAudio after a sampler, so there's no result to take from it.",
  );
}

interface FirstPass {
  readonly sampler: string;
  /** The empty latent that it starts from, if it does. */
  readonly latent: string | undefined;
}

/** A workflow may sample several times; the first time decides how the result looks. */
function firstPass(graph: ComfyGraph, upstream: readonly string[]): FirstPass {
  // The chosen output has at least one sampler before it, so the empty fallback serves the type
  // only.
  let sampler = upstream.find((id) => SAMPLER.test(classOf(graph, id))) ?? "";
  let node = linkedNode(graph, sampler, "latent_image");
  // Keeps the walk from running forever when the links form a circle.
  const passed = new Set([sampler]);
  while (node !== undefined && !passed.has(node)) {
    passed.add(node);
    const className = classOf(graph, node);
    // This sampler works before the one found so far, so it takes its place and the walk goes on
    // from its own latent.
    if (SAMPLER.test(className)) {
      sampler = node;
      node = linkedNode(graph, sampler, "latent_image");
    } else if (isEmptyLatent(className)) {
      return { sampler, latent: node };
    } else if (className === "VAEEncode") {
      // The pass starts from an existing picture, so there is no empty latent to set a size on.
      break;
    } else {
      // Other nodes, such as those that upscale a latent, are passed through by whichever of these
      // inputs is linked.
      node =
        linkedNode(graph, node, "samples") ??
        linkedNode(graph, node, "latent") ??
        linkedNode(graph, node, "latent_image");
    }
  }
  return { sampler, latent: undefined };
}

/** A custom sampler has some of its settings in nodes beside it. */
function samplerSettings(graph: ComfyGraph, sampler: string) {
  const beside = (input: string) => linkedNode(graph, sampler, input);
  const guider = beside("guider");
  const noise = beside("noise");
  const picker = beside("sampler");
  const sigmas = beside("sigmas");
  const flux = ancestors(graph, sampler).find((id) => classOf(graph, id) === "FluxGuidance");
  // The sampler's own inputs are asked first, and the nodes beside it only when it holds no such
  // value itself.
  const own = (...inputs: string[]) => firstLiteral(graph, sampler, inputs);
  // Gives the raw value, usually a link, where the other settings give a place. The tracing of
  // texts starts from it.
  const from = (node: string | undefined, inputs: readonly string[]) =>
    inputs.map((input) => node && valueAt(graph, { node, input })).find(Boolean);
  return {
    seed: own("seed", "noise_seed") ?? firstLiteral(graph, noise, ["noise_seed", "seed"]),
    steps: own("steps") ?? firstLiteral(graph, sigmas, ["steps"]),
    guidance:
      firstLiteral(graph, flux, ["guidance"]) ?? own("cfg") ?? firstLiteral(graph, guider, ["cfg"]),
    sampler: own("sampler_name") ?? firstLiteral(graph, picker, ["sampler_name"]),
    scheduler: own("scheduler") ?? firstLiteral(graph, sigmas, ["scheduler"]),
    positive: from(sampler, ["positive"]) ?? from(guider, ["positive", "conditioning"]),
    negative: from(sampler, ["negative"]) ?? from(guider, ["negative"]),
  };
}

/** Where a node keeps its text. */
const TEXT_INPUTS = ["text", "prompt", "text_g", "value", "string", "tags"];

/** They lead to models and pictures, where other texts may stand. */
const NOT_CONDITIONING: ReadonlySet<string> = new Set([
  "clip",
  "model",
  "vae",
  "control_net",
  "image",
  "pixels",
  "latent",
  "samples",
  "style_model",
  "clip_vision",
]);

/** The text behind a sampler's input, through whatever changes it on the way. */
function traceText(graph: ComfyGraph, start: unknown, wanted: "positive" | "negative"): Place {
  const visited = new Set<string>();
  // What was found last is followed first, to its end.
  const left = [start];
  while (left.length > 0) {
    const node = sourceNode(graph, left.pop());
    if (node === undefined || visited.has(node)) continue;
    visited.add(node);
    // What comes out of this node no longer carries its text, so this branch is left. A negative
    // side made only this way ends up without a place.
    if (classOf(graph, node) === "ConditioningZeroOut") continue;
    for (const input of TEXT_INPUTS) {
      const place = literal(graph, node, input);
      // Inputs such as "value" may hold numbers too, so only a text ends the search.
      if (typeof valueAt(graph, place) === "string") return place;
    }
    // For a node with both a "positive" and a "negative" input, the wanted one is sorted first.
    // Without this, tracing the negative side could end at the prompt, because a link is followed
    // to its node without regard to the output it came from.
    const inputs = Object.entries(inputsOf(graph, node))
      .filter(([input]) => !NOT_CONDITIONING.has(input))
      // Nodes that change both texts take them in and give them out side by side.
      .toSorted(([a], [b]) => Number(b === wanted) - Number(a === wanted));
    // Reversed because the list is taken from its end: the input sorted first is pushed last and
    // followed next.
    left.push(...inputs.map(([, value]) => value).reverse());
  }
  return undefined;
}

/** @param videoLatent says for a clip with which pictures it begins and ends */
function picturePlaces(
  graph: ComfyGraph,
  upstream: readonly string[],
  videoLatent: string | undefined,
): Pick<WorkflowMap, "image" | "mask" | "endImage"> {
  const loaderBehind = (input: string) => {
    const source = videoLatent && linkedNode(graph, videoLatent, input);
    // The source itself may be the loader, so it is looked at before its ancestors.
    return source ? firstOf(graph, "LoadImage", [source, ...ancestors(graph, source)]) : undefined;
  };
  const end = loaderBehind("end_image");
  // Without this, a clip that has only an end picture would have it reported as its start as well.
  const others = upstream.filter((id) => id !== end);
  const start = loaderBehind("start_image") ?? firstOf(graph, "LoadImage", others);
  const mask = firstOf(graph, "LoadImageMask", upstream);
  const place = (node: string | undefined) => (node ? { node, input: "image" } : undefined);
  return { image: place(start), mask: place(mask), endImage: place(end) };
}

const firstOf = (graph: ComfyGraph, className: string, nodes: readonly string[]) =>
  nodes.find((id) => classOf(graph, id) === className);

/**
 * The input for the frame rate has a different name depending on the node.
 */
const FPS_INPUT: ReadonlyMap<string, string> = new Map([
  ["CreateVideo", "fps"],
  ["SaveWEBM", "fps"],
  ["VHS_VideoCombine", "frame_rate"],
]);

function frameRate(graph: ComfyGraph, nodes: readonly string[]): Place {
  // The output comes first in the list, so its own frame rate goes before that of a node that
  // leads to it.
  const node = nodes.find((id) => FPS_INPUT.has(classOf(graph, id)));
  const input = node && FPS_INPUT.get(classOf(graph, node));
  return input ? literal(graph, node, input) : undefined;
}
