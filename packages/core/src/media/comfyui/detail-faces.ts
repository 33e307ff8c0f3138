import { rec } from "../../loose-values.ts";
import type { ComfyNode } from "./comfy-graph.ts";
import type { GraphBuilder } from "./graph-builder.ts";
import { choices, choicesOf, inputSpec, type NodeInfo, optionsOf, typeOf } from "./node-info.ts";

type Inputs = ComfyNode["inputs"];

const MAX_STEPS = 20;
const DENOISE = 0.5;

/** Draws the faces of a picture anew. Undefined, and nothing added, where the server can't. */
export function detailFaces(
  builder: GraphBuilder,
  info: NodeInfo,
  known: Inputs,
  steps: number,
): string | undefined {
  const detector = faceDetector(info);
  if (detector === undefined) return undefined;
  const sampling = { steps: Math.min(MAX_STEPS, steps), denoise: DENOISE };
  // The detector's node is only added once all other inputs are there.
  const inputs = faceDetailerInputs(info, { ...known, ...sampling, bbox_detector: undefined });
  if (!inputs) return undefined;
  const bbox_detector = builder.link("UltralyticsDetectorProvider", { model_name: detector });
  return builder.add("FaceDetailer", { ...inputs, bbox_detector });
}

/** The file that finds faces, on servers that can detail them. */
function faceDetector(info: NodeInfo): string | undefined {
  if (!info.has("FaceDetailer")) return undefined;
  const files = choices(info.get("UltralyticsDetectorProvider"), "model_name");
  return files.find((file) => /face/i.test(file));
}

/**
 * All that the node requires, which differs between its versions. What nobody here knows of gets the
 * server's own default. Undefined when something stays without a value.
 */
function faceDetailerInputs(info: NodeInfo, known: Inputs): Inputs | undefined {
  const entry = info.get("FaceDetailer");
  const inputs: Record<string, unknown> = {};
  for (const name of Object.keys(rec(rec(entry?.input).required))) {
    const isKnown = Object.hasOwn(known, name);
    const value = isKnown ? known[name] : usualValue(inputSpec(entry, name));
    if (!isKnown && value === undefined) return undefined;
    inputs[name] = value;
  }
  return inputs;
}

function usualValue(spec: unknown): unknown {
  const [firstChoice] = choicesOf(spec);
  return optionsOf(spec).default ?? firstChoice ?? (typeOf(spec) === "STRING" ? "" : undefined);
}
