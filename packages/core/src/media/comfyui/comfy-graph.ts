import type { ImageWorkflowInput } from "@velmora/protocol/images";
import { rec, str } from "../../loose-values.ts";

/**
 * A job as the server runs it: node id to `{ class_type, inputs }`. Graphs also come from people's
 * files and settings, so nodes are read with `classOf` and `inputsOf`. The order of its keys counts.
 */
export type ComfyGraph = Readonly<Record<string, unknown>>;

export interface ComfyNode {
  readonly class_type: string;
  readonly inputs: Readonly<Record<string, unknown>>;
}

/** An input's value that comes from a node's output. */
export type ComfyLink = readonly [node: string | number, slot: number];

/** What is sent to the server for one job, and how its results are recognised. */
export interface ComfyPlan {
  readonly graph: ComfyGraph;
  /** The node whose files are the result; with an empty id, every node's are. */
  readonly output: string;
  /** The nodes that sample, in the order in which they run. */
  readonly samplers: readonly string[];
}

export function isLink(value: unknown): value is ComfyLink {
  if (!Array.isArray(value) || value.length !== 2) return false;
  const [node, slot] = value;
  return (typeof node === "string" || typeof node === "number") && typeof slot === "number";
}

const linkId = ([node]: ComfyLink): string => String(node);

const hasNode = (graph: ComfyGraph, id: string): boolean => Object.hasOwn(graph, id);

/** Empty for a node that is missing. */
export const classOf = (graph: ComfyGraph, id: string): string =>
  (hasNode(graph, id) && str(rec(graph[id]).class_type)) || "";

export function inputsOf(graph: ComfyGraph, id: string): Readonly<Record<string, unknown>> {
  return hasNode(graph, id) ? rec(rec(graph[id]).inputs) : {};
}

export function valueAt(graph: ComfyGraph, place: ImageWorkflowInput | undefined): unknown {
  if (!place) return undefined;
  const inputs = inputsOf(graph, place.node);
  return Object.hasOwn(inputs, place.input) ? inputs[place.input] : undefined;
}

/** The node that an input comes from. */
export function linkedNode(graph: ComfyGraph, node: string, input: string): string | undefined {
  return sourceNode(graph, valueAt(graph, { node, input }));
}

export function sourceNode(graph: ComfyGraph, value: unknown): string | undefined {
  if (!isLink(value)) return undefined;
  const id = linkId(value);
  return hasNode(graph, id) ? id : undefined;
}

/** Every node that a node depends on, the nearest first. */
export function ancestors(graph: ComfyGraph, start: string): string[] {
  const reached = new Set([start]);
  // The set also gives the nodes that are added on the way.
  for (const id of reached) {
    for (const value of Object.values(inputsOf(graph, id))) {
      const source = sourceNode(graph, value);
      if (source !== undefined) reached.add(source);
    }
  }
  return [...reached].slice(1);
}

const VALUE_HOLDERS = ["value", "seed", "int", "float", "number", "string", "text"];
const MOST_LINKS = 8;

/** Where an input's value really stands: it may come from a node that only holds a value. */
export function literal(
  graph: ComfyGraph,
  node: string,
  input: string,
): ImageWorkflowInput | undefined {
  let place = { node, input };
  for (let links = 0; links <= MOST_LINKS; links += 1) {
    const value = valueAt(graph, place);
    if (value === undefined) return undefined;
    if (!isLink(value)) return place;
    const source = linkId(value);
    const holder = VALUE_HOLDERS.find((name) => Object.hasOwn(inputsOf(graph, source), name));
    if (holder === undefined) return undefined;
    place = { node: source, input: holder };
  }
  return undefined;
}

export function firstLiteral(
  graph: ComfyGraph,
  node: string | undefined,
  inputs: readonly string[],
): ImageWorkflowInput | undefined {
  if (node === undefined) return undefined;
  for (const input of inputs) {
    const place = literal(graph, node, input);
    if (place) return place;
  }
  return undefined;
}
