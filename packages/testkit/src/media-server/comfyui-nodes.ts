/*
 * Parses a table of node classes once and checks graphs against it, as a ComfyUI server does
 * before it runs one. A server's own choices and missing classes are laid over that shared table,
 * so servers can differ without changing it. Descriptions and refusals go through the same lookup
 * and thus agree on what exists. The functions at the end read nodes of any shape, and the run
 * order follows the links back from the nodes that save or preview.
 */
import { isRecord } from "@velmora/protocol/rpc/jsonrpc";

/**
 * Node classes: their inputs with the types, "|" before the optional ones, and after ">" the types of
 * their outputs. A type in small letters names a list of choices.
 */
const NODES = `
CheckpointLoaderSimple ckpt_name:checkpoints > MODEL CLIP VAE
UNETLoader unet_name:unets weight_dtype:dtypes > MODEL
CLIPLoader clip_name:encoders type:kinds | device:devices > CLIP
DualCLIPLoader clip_name1:encoders clip_name2:encoders type:kinds | device:devices > CLIP
TripleCLIPLoader clip_name1:encoders clip_name2:encoders clip_name3:encoders > CLIP
VAELoader vae_name:vaes > VAE
LoraLoader model:MODEL clip:CLIP lora_name:loras strength_model:FLOAT strength_clip:FLOAT > MODEL CLIP
CLIPTextEncode text:STRING clip:CLIP > CONDITIONING
ConditioningZeroOut conditioning:CONDITIONING > CONDITIONING
FluxGuidance conditioning:CONDITIONING guidance:FLOAT > CONDITIONING
ReferenceLatent conditioning:CONDITIONING | latent:LATENT > CONDITIONING
ModelSamplingAuraFlow model:MODEL shift:FLOAT > MODEL
ModelSamplingSD3 model:MODEL shift:FLOAT > MODEL
EmptyLatentImage width:INT height:INT batch_size:INT > LATENT
EmptySD3LatentImage width:INT height:INT batch_size:INT > LATENT
EmptyFlux2LatentImage width:INT height:INT batch_size:INT > LATENT
LoadImage image:STRING > IMAGE MASK
LoadImageMask image:STRING channel:channels > MASK
ImageScale image:IMAGE upscale_method:methods width:INT height:INT crop:crops > IMAGE
EmptyImage width:INT height:INT batch_size:INT color:INT > IMAGE
VAEEncode pixels:IMAGE vae:VAE > LATENT
RepeatLatentBatch samples:LATENT amount:INT > LATENT
SetLatentNoiseMask samples:LATENT mask:MASK > LATENT
LatentUpscaleBy samples:LATENT upscale_method:methods scale_by:FLOAT > LATENT
KSampler model:MODEL seed:INT steps:INT cfg:FLOAT sampler_name:samplers scheduler:schedulers positive:CONDITIONING negative:CONDITIONING latent_image:LATENT denoise:FLOAT > LATENT
RandomNoise noise_seed:INT > NOISE
CFGGuider model:MODEL positive:CONDITIONING negative:CONDITIONING cfg:FLOAT > GUIDER
KSamplerSelect sampler_name:samplers > SAMPLER
Flux2Scheduler steps:INT width:INT height:INT > SIGMAS
SamplerCustomAdvanced noise:NOISE guider:GUIDER sampler:SAMPLER sigmas:SIGMAS latent_image:LATENT > LATENT LATENT
VAEDecode samples:LATENT vae:VAE > IMAGE
UltralyticsDetectorProvider model_name:detectors > BBOX_DETECTOR SEGM_DETECTOR
FaceDetailer image:IMAGE model:MODEL clip:CLIP vae:VAE guide_size:FLOAT seed:INT steps:INT cfg:FLOAT sampler_name:samplers scheduler:schedulers positive:CONDITIONING negative:CONDITIONING denoise:FLOAT bbox_detector:BBOX_DETECTOR wildcard:STRING > IMAGE
EmptyLatentAudio seconds:FLOAT batch_size:INT > LATENT
ConditioningStableAudio positive:CONDITIONING negative:CONDITIONING seconds_start:FLOAT seconds_total:FLOAT > CONDITIONING CONDITIONING
TextEncodeAceStepAudio clip:CLIP tags:STRING lyrics:STRING lyrics_strength:FLOAT > CONDITIONING
EmptyAceStepLatentAudio seconds:FLOAT batch_size:INT > LATENT
VAEDecodeAudio samples:LATENT vae:VAE > AUDIO
CreateVideo images:IMAGE fps:FLOAT | audio:AUDIO > VIDEO
PreviewImage images:IMAGE >
SaveImage images:IMAGE filename_prefix:STRING >
PreviewAudio audio:AUDIO >
SaveVideo video:VIDEO filename_prefix:STRING >
`;

/**
 * The allowed values of each list, by the small-letter name that the table uses as a type.
 */
export type Choices = Readonly<Record<string, readonly string[]>>;

/** What every server offers, whatever models it has. */
const FIXED: Choices = {
  dtypes: ["default", "fp8_e4m3fn"],
  devices: ["default", "cpu"],
  channels: ["alpha", "red", "green", "blue"],
  methods: ["nearest-exact", "bilinear", "bislerp", "lanczos"],
  crops: ["disabled", "center"],
};

/**
 * Goes by the input's name, whatever its class. It only shows in descriptions: a graph that leaves
 * the input out is still told that it is missing.
 */
const DEFAULTS: Readonly<Record<string, unknown>> = { guide_size: 512 };

/**
 * Inputs map names to types. The place of a type in outputs is the slot number that links use.
 */
interface NodeClass {
  readonly required: Readonly<Record<string, string>>;
  readonly optional: Readonly<Record<string, string>>;
  readonly outputs: readonly string[];
}

/**
 * The line "VAELoader vae_name:vaes > VAE" becomes the name VAELoader with required { vae_name:
 * "vaes" }, optional {} and outputs ["VAE"].
 */
const CLASSES = new Map(
  NODES.trim()
    .split("\n")
    .map((line) => {
      // The defaults cover lines without a "|". A line that ends in ">" gets an empty list of
      // outputs.
      const [declared = "", outputs = ""] = line.split(">");
      const [required = "", optional = ""] = declared.split("|");
      const [name = "", ...inputs] = words(required);
      const node = { required: typed(inputs), optional: typed(words(optional)) };
      return [name, { ...node, outputs: words(outputs) }];
    }),
);

interface Problem {
  readonly type: string;
  readonly message: string;
  readonly details: string;
  readonly extra_info: Readonly<Record<string, unknown>>;
}

type Graph = Readonly<Record<string, unknown>>;

/** The node classes of one server, which refuses graphs that it couldn't run. */
export class ComfyNodes {
  readonly #choices: Choices;
  readonly #missing: ReadonlySet<string>;

  constructor(choices: Choices, missing: readonly string[]) {
    // A list given by the server replaces the fixed one of the same name as a whole.
    this.#choices = { ...FIXED, ...choices };
    this.#missing = new Set(missing);
  }

  describe(name: string): object {
    const node = this.#classOf(name);
    // An unknown or missing class gives an empty object and no error.
    if (!node) return {};
    const specs = (inputs: NodeClass["required"]) =>
      Object.fromEntries(
        Object.entries(inputs).map(([input, type]) => [input, this.#spec(input, type)]),
      );
    const input = { required: specs(node.required), optional: specs(node.optional) };
    return { [name]: { input, output: node.outputs, name } };
  }

  /** The body of a refusal, or undefined for a graph that runs. */
  complaint(graph: Graph): object | undefined {
    // The checks go in stages, and each relies on the one before. An unknown class ends the check
    // at once, with only the first such node named, so the later stages can count on every class
    // being known.
    for (const node of Object.values(graph)) {
      const class_type = classOf(node);
      if (this.#classOf(class_type)) continue;
      const message = `Node '${class_type}' not found.`;
      const error = { type: "missing_node_type", message, details: "", extra_info: { class_type } };
      return { error, node_errors: {} };
    }
    // An empty graph ends up here too.
    if (!Object.values(graph).some(isOutput)) {
      const error = { type: "prompt_no_outputs", message: "Prompt has no outputs", details: "" };
      return { error, node_errors: {} };
    }
    // This stage collects the problems of all nodes, under their ids, and not just the first one.
    const problems = Object.entries(graph).flatMap(([id, node]) => {
      const errors = this.#problems(graph, node);
      return errors.length > 0 ? [[id, { errors, class_type: classOf(node) }]] : [];
    });
    if (problems.length === 0) return undefined;
    const message = "Prompt outputs failed validation";
    const error = { type: "prompt_outputs_failed_validation", message, details: "" };
    return { error, node_errors: Object.fromEntries(problems) };
  }

  #classOf(name: string): NodeClass | undefined {
    // All lookups go through here, so a missing class looks the same as one that was never in the
    // table.
    return this.#missing.has(name) ? undefined : CLASSES.get(name);
  }

  #spec(input: string, type: string): unknown[] {
    const choices = this.#choices[type];
    // A list is wrapped once more, so devices gives [["default", "cpu"]]. A small-letter type that
    // the server has no list for gives [[]], a choice with nothing to choose. Other types give a
    // pair such as ["INT", {}].
    if (choices || type === type.toLowerCase()) return [choices ?? []];
    return [type, input in DEFAULTS ? { default: DEFAULTS[input] } : {}];
  }

  #problems(graph: Graph, node: unknown): Problem[] {
    const { required = {}, optional = {} } = this.#classOf(classOf(node)) ?? {};
    const inputs = inputsOf(node);
    // Only undefined counts as missing. A null is there, and fails the check of its type instead.
    const missing = Object.keys(required)
      .filter((input) => inputs[input] === undefined)
      .map((input) => problem("required_input_missing", "Required input is missing", input));
    const types = { ...required, ...optional };
    const wrong = Object.entries(inputs).flatMap(([input, value]) => {
      const type = types[input];
      // Inputs that the class doesn't declare are passed over.
      return type === undefined ? [] : this.#wrong(graph, input, type, value);
    });
    return [...missing, ...wrong];
  }

  #wrong(graph: Graph, input: string, type: string, value: unknown): Problem[] {
    // An array is a link: the id of another node and the slot of its output. If node 4 is a
    // CheckpointLoaderSimple, ["4", 1] stands for its CLIP; it fits a clip input, while a model
    // input is refused with "CLIP, MODEL". An id that isn't in the graph, or a slot that the class
    // doesn't have, gives undefined and is refused in the same way.
    if (Array.isArray(value)) {
      const [source, slot] = value;
      const given = this.#classOf(classOf(graph[source]))?.outputs[slot];
      if (given === type) return [];
      return [problem("return_type_mismatch", "Return type mismatch", input, `${given}, ${type}`)];
    }
    if (type === type.toLowerCase()) {
      // Values are compared as text. A list that the server doesn't have refuses every value.
      if (this.#choices[type]?.includes(String(value))) return [];
      return [problem("value_not_in_list", "Value not in list", input, "", value)];
    }
    const isFitting = type === "STRING" ? typeof value === "string" : typeof value === "number";
    // An INT must be whole, so 2.5 is refused, while a FLOAT takes 2 as well as 2.5. Numbers
    // written as text don't pass.
    if (isFitting && (type !== "INT" || Number.isInteger(value))) return [];
    return [problem("invalid_input_type", `Failed to convert to ${type}`, input, "", value)];
  }
}

/**
 * Problems with a missing input or a link give no received value; as it is undefined, it drops out
 * of the JSON.
 */
const problem = (
  type: string,
  message: string,
  input_name: string,
  details = "",
  received_value?: unknown,
): Problem => ({ type, message, details, extra_info: { input_name, received_value } });

/**
 * What isn't an object gives "", which no class is called, so it is refused as an unknown node.
 */
export const classOf = (node: unknown) => (isRecord(node) ? String(node.class_type) : "");

/**
 * Goes by the start of the class name alone, so a new class in the table that begins with Save or
 * Preview counts as an output.
 */
export const isOutput = (node: unknown) => /^(?:Save|Preview)/.test(classOf(node));

/**
 * A node without proper inputs reads as one with none, so callers can go through the result
 * unchecked.
 */
export const inputsOf = (node: unknown): Graph =>
  isRecord(node) && isRecord(node.inputs) ? node.inputs : {};

/** The nodes in the order in which they run. */
export function runOrder(graph: Graph): string[] {
  // A set keeps the first place of each id, so a node that feeds several others is listed once,
  // before all of them.
  const order = new Set<string>();
  const run = (id: string) => {
    // Goes into the links first and adds the node itself afterwards. If 9 saves what 8 decodes and
    // 8 links to 3, the order is 3, 8, 9. The links must not form a circle, as the recursion ends
    // only at nodes without any.
    for (const value of Object.values(inputsOf(graph[id]))) {
      if (Array.isArray(value)) run(String(value[0]));
    }
    order.add(id);
  };
  // Starts from the outputs, so nodes that none of them needs are left out.
  for (const [id, node] of Object.entries(graph)) if (isOutput(node)) run(id);
  return [...order];
}

function words(text: string): string[] {
  // Dropping empty pieces lets the spaces around "|" and ">" stay in the table.
  return text.split(" ").filter(Boolean);
}

function typed(inputs: readonly string[]): Record<string, string> {
  // Each "name:type" splits into the pair that makes one entry, so neither part may hold a colon.
  return Object.fromEntries(inputs.map((input) => input.split(":")));
}
