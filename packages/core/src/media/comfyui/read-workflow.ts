/*
 * Reads a workflow from text or from a PNG and gives it an id, a name and a map of its parts. The
 * source becomes a text, the text a document and the document a graph; each step refuses what the
 * next couldn't handle. A document in API form is checked and kept as it is, while one from the
 * page is converted with what a server tells about its classes. Id and name come from the finished
 * graph, so the way it arrived doesn't affect them.
 */
import { createHash } from "node:crypto";
import type { ImageWorkflow, ImageWorkflowSource } from "@velmora/protocol/images";
import { cutText } from "../../cut-text.ts";
import { isRecord, parseJson } from "../../loose-values.ts";
import { type ComfyGraph, inputsOf } from "./comfy-graph.ts";
import { mapWorkflow } from "./map-workflow.ts";
import type { NodeInfo } from "./node-info.ts";
import { convertFrontend, frontendNodeTypes, isFrontend } from "./page-workflow.ts";
import { pngTextChunks } from "./png-text.ts";
import { betterAsApi, WorkflowRefused } from "./workflow-refused.ts";

/** Asks a server about node classes. */
export type ReadNodes = (classes: readonly string[]) => Promise<NodeInfo>;

/**
 * Measured in bytes of UTF-8, not in characters.
 */
const MAX_WORKFLOW_BYTES = 256 * 1024;
const MAX_NAME = 100;

/**
 * Makes a workflow that somebody brings ready to run here. Fails with a `WorkflowRefused`.
 * @param readNodes without it, only graphs in the form of the server's API can be read
 */
export async function readWorkflow(
  source: Pick<ImageWorkflowSource, "text" | "pngBase64">,
  readNodes?: ReadNodes,
): Promise<ImageWorkflow> {
  const graph = await graphOf(documentOf(workflowText(source)), readNodes);
  const map = mapWorkflow(graph);
  // The hash covers the graph as JSON, so the order of keys counts: the same nodes with their
  // inputs in another order get another id.
  const hash = createHash("sha256").update(JSON.stringify(graph)).digest("hex");
  return { id: `wf-${hash.slice(0, 12)}`, name: workflowName(graph), graph, map };
}

function workflowText({ text, pngBase64 }: ImageWorkflowSource): string {
  if (text !== undefined) return text;
  if (pngBase64 === undefined) {
    throw new WorkflowRefused("Choose a workflow file, or a PNG that ComfyUI made.");
  }
  const texts = pngTextChunks(Buffer.from(pngBase64, "base64"));
  // `prompt` is tried first because a graph in API form needs no server to be read.
  const found = texts.get("prompt") ?? texts.get("workflow");
  if (found) return found;
  throw new WorkflowRefused(
    "This PNG holds no ComfyUI workflow. Images that went through another program often lose it.",
  );
}

type Document = Readonly<Record<string, unknown>>;

function documentOf(text: string): Document {
  if (Buffer.byteLength(text) > MAX_WORKFLOW_BYTES) {
    throw new WorkflowRefused("That workflow is larger than 256 KB.");
  }
  const document = parseJson(text);
  // Lists and single values end here too, since the steps after this read the document by its
  // keys.
  if (isRecord(document)) return document;
  throw new WorkflowRefused("That isn't valid JSON.");
}

async function graphOf(document: Document, readNodes?: ReadNodes): Promise<ComfyGraph> {
  if (!isFrontend(document)) return checkApiGraph(document);
  if (!readNodes) throw betterAsApi("This workflow is in the format ComfyUI's page saves.");
  // The classes have to be known first, because the conversion needs them to name the settings.
  return convertFrontend(document, await readNodes(frontendNodeTypes(document)));
}

function checkApiGraph(document: Document): ComfyGraph {
  const nodes = Object.values(document);
  const isNode = (node: unknown) =>
    isRecord(node) && typeof node.class_type === "string" && isRecord(node.inputs);
  // `every` is true for an empty list, so "{}" needs the check of the length. One entry that isn't
  // a node refuses the whole document.
  if (nodes.length > 0 && nodes.every(isNode)) return document;
  throw betterAsApi("That isn't a ComfyUI workflow in API format.");
}

function workflowName(graph: ComfyGraph): string {
  for (const id of Object.keys(graph)) {
    const { ckpt_name, unet_name } = inputsOf(graph, id);
    // An input fed by a link is a list and not a string, so it is passed over.
    const file = [ckpt_name, unet_name].find((name) => typeof name === "string" && name !== "");
    if (typeof file === "string") {
      // Folders go, with either kind of slash, and then the last extension:
      // "xl/photo_xl.safetensors" becomes "photo_xl workflow".
      const name = file.replace(/^.*[/\\]/s, "").replace(/\.\w+$/, "");
      return cutText(`${name} workflow`, MAX_NAME);
    }
  }
  return "Imported workflow";
}
