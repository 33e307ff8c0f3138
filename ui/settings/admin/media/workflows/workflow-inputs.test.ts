/*
 * Covers which inputs of a graph are offered, how they are labelled, and which fields a workflow
 * gets. The tests share one small graph with links, a titled node and an entry that isn't a node.
 */
import type { ImageWorkflow } from "@velmora/protocol/images";
import { expect, test } from "vitest";
import {
  inputChoices,
  listGraphInputs,
  mappingSummary,
  workflowFields,
} from "./workflow-inputs.ts";

/**
 * The pairs such as ["3", 0] are links to other nodes, so audio and model must not be listed, and
 * entry 4 has to be skipped without an error.
 */
const graph = {
  10: { class_type: "SaveAudio", inputs: { audio: ["3", 0], prefix: "song" } },
  3: { class_type: "KSampler", inputs: { seed: 7, model: ["2", 0] } },
  2: { class_type: "CLIPTextEncode", _meta: { title: "Words" }, inputs: { text: "a cat" } },
  4: "no node",
};
const input = { node: "2", input: "text" };
const workflow = (map: Partial<ImageWorkflow["map"]>): ImageWorkflow => ({
  ...{ id: "wf-1", name: "Song", graph },
  map: { prompt: input, ...map },
});

test("the inputs that hold a value are listed by node, in the order of their numbers", () => {
  expect(listGraphInputs(graph).map(({ label }) => label)).toEqual([
    "Words #2 · text",
    "KSampler #3 · seed",
    "SaveAudio #10 · prefix",
  ]);
});

test("an input that no longer fits stays chosen", () => {
  const labels = (current?: { node: string; input: string }) =>
    inputChoices(listGraphInputs(graph), "number", current).map(({ label }) => label);
  // Seed is the only number in the graph.
  expect(labels()).toEqual(["Not used", "KSampler #3 · seed"]);
  // A text input stays on offer for a number field because it is the current choice.
  expect(labels(input).at(-1)).toBe("Words #2 · text");
  // A link isn't listed at all, so its label is built from the ids alone.
  expect(labels({ node: "3", input: "model" }).at(-1)).toBe("#3 · model");
});

test("only a workflow that ends in a sound has lyrics", () => {
  const keys = (output: string) => workflowFields(workflow({ output })).map(({ key }) => key);
  expect(keys("10")).toContain("lyrics");
  expect(keys("3")).not.toContain("lyrics");
  // With the prompt that makes five mapped fields: three are named and two counted.
  const mapped = workflow({ seed: input, steps: input, width: input, height: input });
  expect(mappingSummary(mapped)).toBe("Prompt, Seed, Steps and 2 more");
});
