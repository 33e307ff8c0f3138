import type { ComfyLink, ComfyNode } from "./comfy-graph.ts";

type Inputs = ComfyNode["inputs"];

/** Puts a graph together. Nodes are numbered in the order in which they are added. */
export class GraphBuilder {
  readonly graph: Record<string, ComfyNode> = {};
  #next = 1;

  add(class_type: string, inputs: Inputs): string {
    const id = String(this.#next);
    this.#next += 1;
    this.graph[id] = { class_type, inputs };
    return id;
  }

  /** Answers the node's first output. */
  link(class_type: string, inputs: Inputs): ComfyLink {
    return [this.add(class_type, inputs), 0];
  }
}
