/**
 * Workflows as ComfyUI's page saves them: with the places of nodes, tables of links, and settings
 * that only their order tells apart. What the settings mean, the server's node classes tell.
 */
import { arr, num, rec, str } from "../../loose-values.ts";
import type { ComfyGraph, ComfyLink, ComfyNode } from "./comfy-graph.ts";
import type { NodeInfo } from "./node-info.ts";
import { widgetValues } from "./widget-values.ts";
import { betterAsApi, WorkflowRefused } from "./workflow-refused.ts";

/**
 * Nothing about its fields is known yet, so the code below reads each of them as a loose value.
 */
type Page = Readonly<Record<string, unknown>>;

interface PageNode {
  readonly id: number | undefined;
  readonly type: string;
  readonly mode: number;
  readonly values: unknown;
  readonly inputs: readonly { readonly name: string; readonly link: unknown }[];
  readonly hasOutgoingLinks: boolean;
}

interface PageLink {
  readonly source: number | undefined;
  readonly slot: number;
}

/** They only exist on the page. */
const PAGE_ONLY: ReadonlySet<string> = new Set([
  "Note",
  "MarkdownNote",
  "Reroute",
  "PrimitiveNode",
]);
const MUTED = 2;
const BYPASSED = 4;
/**
 * Only the first two groups of the id are tested, so "6f0b2c1a-77aa-4c1e" counts as well.
 */
const SUBGRAPH_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-/i;

/**
 * A graph in API form is keyed by node ids and has no such lists, so this check tells the two
 * forms apart.
 */
export const isFrontend = ({ nodes, links }: Page): boolean =>
  Array.isArray(nodes) && Array.isArray(links);

/** The classes to ask the server about. */
export function frontendNodeTypes({ nodes }: Page): string[] {
  const types = arr(nodes).map((node) => frontendNode(node).type);
  // Classes of muted and bypassed nodes stay in, even if the conversion drops those nodes later.
  // Nodes without a type have "" here and fall out.
  return [...new Set(types)].filter(
    (type) => type && !PAGE_ONLY.has(type) && !SUBGRAPH_ID.test(type),
  );
}

export function convertFrontend(page: Page, info: NodeInfo): ComfyGraph {
  const nodes = arr(page.nodes).map(frontendNode);
  const hasSubgraphs = arr(rec(page.definitions).subgraphs).length > 0;
  if (hasSubgraphs || nodes.some(({ type }) => SUBGRAPH_ID.test(type))) {
    throw betterAsApi("This workflow uses subgraphs, which Velmora can't convert.");
  }
  const running = nodes.filter(isRunning);
  // All refusals about nodes come before the graph is begun. Muted nodes are gone by now, and a
  // node of mode 4 gets this far only if something hangs on its outputs.
  for (const { type, mode } of running) {
    if (mode !== 0) {
      throw betterAsApi(`This workflow has a bypassed ${type} node that others depend on.`);
    }
    if (!info.has(type)) {
      throw new WorkflowRefused(`This server has no ${type} node, which this workflow needs.`);
    }
  }
  // This holds all nodes, not just the running ones, because links have to be followed through
  // reroutes and primitives that never enter the graph.
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const links = frontendLinks(page.links);
  const graph: Record<string, ComfyNode> = {};
  for (const node of running) {
    // The typed settings go in first, so that a linked input of the same name replaces what was
    // typed. An input without a link keeps its typed value.
    const inputs = widgetValues(node.type, node.values, info.get(node.type));
    for (const { name, link } of node.inputs) {
      if (link === undefined || link === null) continue;
      const value = resolveLink(link, links, byId);
      if (value === undefined) {
        throw betterAsApi(`A link into the ${node.type} node leads nowhere.`);
      }
      inputs[name] = value;
    }
    // The key must be written just as `resolveLink` writes the source of a link, or the links
    // would miss their nodes.
    graph[String(node.id)] = { class_type: node.type, inputs };
  }
  return graph;
}

function isRunning({ type, mode, hasOutgoingLinks }: PageNode): boolean {
  if (PAGE_ONLY.has(type) || mode === MUTED) return false;
  // A bypassed node at the end of a chain can be left out, since nothing takes its output.
  return mode !== BYPASSED || hasOutgoingLinks;
}

/**
 * Reroutes that lead in a circle would never end; after this many steps the link counts as leading
 * nowhere.
 */
const MOST_STEPS = 100;

/** Where a link comes from, behind the nodes that the server doesn't know. */
function resolveLink(
  start: unknown,
  links: ReadonlyMap<unknown, PageLink>,
  nodes: ReadonlyMap<number | undefined, PageNode>,
): unknown {
  let link = start;
  for (let step = 0; step < MOST_STEPS; step += 1) {
    const from = links.get(link);
    const node = from && nodes.get(from.source);
    if (!node) return undefined;
    // A primitive hands over its value itself instead of a link: ["blurry", "fixed"] gives
    // "blurry".
    if (node.type === "PrimitiveNode") return arr(node.values)[0];
    if (node.type !== "Reroute") return [String(node.id), from.slot] satisfies ComfyLink;
    link = node.inputs[0]?.link;
  }
  return undefined;
}

function frontendNode(value: unknown): PageNode {
  const { id, type, mode, widgets_values, inputs, outputs } = rec(value);
  return {
    id: num(id),
    type: str(type) ?? "",
    mode: num(mode) ?? 0,
    values: widgets_values,
    inputs: arr(inputs).flatMap((input) => {
      const { name, link } = rec(input);
      return typeof name === "string" ? { name, link } : [];
    }),
    hasOutgoingLinks: arr(outputs).some((output) => arr(rec(output).links).length > 0),
  };
}

/** By their ids. Older pages write a link as a list. */
function frontendLinks(links: unknown): ReadonlyMap<unknown, PageLink> {
  return new Map(
    arr(links).map((link) => {
      const { id, origin_id, origin_slot } = rec(link);
      // The list [5, 11, 0] becomes key 5 with source 11 and slot 0; further entries are ignored.
      // The key isn't converted, so a node's input must name the link by a value of the same type.
      const [key, source, slot] = Array.isArray(link) ? link : [id, origin_id, origin_slot];
      return [key, { source: num(source), slot: num(slot) ?? 0 }];
    }),
  );
}
