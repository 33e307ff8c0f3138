/*
 * Works out what the mapping form offers and what a workflow's row says about its mapping. Graphs
 * are walked defensively, because their nodes are arbitrary JSON: whatever isn't shaped like a
 * node is passed over. An input travels through the select as one string made by inputKey, and
 * parseInputKey turns it back into a node and an input name.
 */
import type { ImageWorkflow, ImageWorkflowInput } from "@velmora/protocol/images";
import { isRecord } from "@velmora/protocol/rpc/jsonrpc";

type Kind = "text" | "number";

/** A value that the app writes into a workflow for each picture or sound. */
export interface MappedField {
  /**
   * The output is left out because it names a whole node, not an input that a value is written to.
   */
  readonly key: Exclude<keyof ImageWorkflow["map"], "output">;
  readonly label: string;
  readonly kind: Kind;
  /**
   * Offered only when the output node saves or previews audio.
   */
  readonly isForSound?: boolean;
}

/**
 * The order counts twice: the form shows the fields in it, and the summary names the first three
 * that are mapped.
 */
const fields: readonly MappedField[] = [
  { key: "prompt", label: "Prompt", kind: "text" },
  { key: "negative", label: "Negative prompt", kind: "text" },
  { key: "seed", label: "Seed", kind: "number" },
  { key: "steps", label: "Steps", kind: "number" },
  { key: "guidance", label: "Guidance", kind: "number" },
  { key: "sampler", label: "Sampler", kind: "text" },
  { key: "scheduler", label: "Scheduler", kind: "text" },
  { key: "width", label: "Width", kind: "number" },
  { key: "height", label: "Height", kind: "number" },
  { key: "count", label: "Images per run", kind: "number" },
  { key: "image", label: "Input image", kind: "text" },
  { key: "mask", label: "Mask", kind: "text" },
  { key: "seconds", label: "Length in seconds", kind: "number", isForSound: true },
  { key: "lyrics", label: "Lyrics", kind: "text", isForSound: true },
];

type Graph = ImageWorkflow["graph"];

/**
 * Undefined for an id that isn't in the graph and for an entry that isn't an object.
 */
const nodeOf = (graph: Graph, id: string) => {
  const node = graph[id];
  return isRecord(node) ? node : undefined;
};

export function workflowFields({ graph, map }: ImageWorkflow): readonly MappedField[] {
  const output = map.output === undefined ? undefined : nodeOf(graph, map.output)?.class_type;
  // Matches the start of the name only, so variants such as "SaveAudioMP3" count too. Without an
  // output, or with one whose node is gone, the workflow is treated as making pictures.
  const isSound = typeof output === "string" && /^(Save|Preview)Audio/.test(output);
  return fields.filter(({ isForSound }) => isSound || !isForSound);
}

/** "Prompt, Seed, Steps and 2 more". */
export function mappingSummary({ map }: Pick<ImageWorkflow, "map">): string {
  const labels = fields.filter(({ key }) => map[key]).map(({ label }) => label);
  // Up to three are named in full; with four the text ends in "and 1 more".
  if (labels.length <= 3) return labels.join(", ");
  return `${labels.slice(0, 3).join(", ")} and ${labels.length - 3} more`;
}

export interface GraphInput extends ImageWorkflowInput {
  readonly label: string;
  readonly kind: Kind;
}

/** The inputs of a graph that hold a value, not the result of another node. */
export function listGraphInputs(graph: Graph): GraphInput[] {
  // Numeric comparison puts "2" before "10", where plain text order would put it after.
  const ids = Object.keys(graph).toSorted((one, other) =>
    one.localeCompare(other, undefined, { numeric: true }),
  );
  return ids.flatMap((id) => {
    const inputs = nodeOf(graph, id)?.inputs;
    if (!isRecord(inputs)) return [];
    return Object.entries(inputs).flatMap(([input, value]) => {
      // Links are arrays, so they end up as false here and are dropped, and so are booleans and
      // nulls.
      const kind = typeof value === "string" ? "text" : typeof value === "number" && "number";
      return kind ? [{ node: id, input, kind, label: `${nodeLabel(graph, id)} · ${input}` }] : [];
    });
  });
}

function nodeLabel(graph: Graph, id: string): string {
  const node = nodeOf(graph, id);
  const meta = isRecord(node?._meta) ? node._meta : undefined;
  // The title given in ComfyUI comes first, then the class name, as in "Words #2" and "KSampler
  // #3".
  const name = [meta?.title, node?.class_type].find((text) => typeof text === "string");
  return `${name ?? "Node"} #${id}`;
}

/**
 * Can't clash with a real choice, since every key from inputKey contains a bar.
 */
export const NOT_USED = "unset";

export const inputKey = ({ node, input }: ImageWorkflowInput) => `${node}|${input}`;

export function parseInputKey(key: string): ImageWorkflowInput {
  // Splits at the first bar, so an input name may contain one but a node id may not: "3|a|b" gives
  // node "3" and input "a|b".
  const bar = key.indexOf("|");
  return { node: key.slice(0, bar), input: key.slice(bar + 1) };
}

/** What a field can be written to. What is chosen already stays, even where it no longer fits. */
export function inputChoices(
  inputs: readonly GraphInput[],
  kind: Kind,
  current: ImageWorkflowInput | undefined,
) {
  const fitting = inputs.filter((input) => input.kind === kind);
  const choices = fitting.map((input) => ({ value: inputKey(input), label: input.label }));
  const value = current && inputKey(current);
  // Without this the select would hold a value that none of its options has.
  if (current && value && !choices.some((choice) => choice.value === value)) {
    // Looks through all inputs, not just the fitting ones, so one of the other kind keeps its full
    // label. One that isn't listed falls back to its ids, as in "#3 · model".
    const label = inputs.find((input) => inputKey(input) === value)?.label;
    choices.push({ value, label: label ?? `#${current.node} · ${current.input}` });
  }
  return [{ value: NOT_USED, label: "Not used" }, ...choices];
}
