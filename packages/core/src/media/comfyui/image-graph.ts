import type { ComfyPlan } from "./comfy-graph.ts";
import { flux2Graph } from "./flux2-graph.ts";
import type { RecipeInput } from "./recipe-input.ts";
import { samplerGraph } from "./sampler-graph.ts";

/** The graph by which a model file makes pictures. */
export const buildGraph = (input: RecipeInput): ComfyPlan =>
  input.family.id === "flux2" ? flux2Graph(input) : samplerGraph(input);
