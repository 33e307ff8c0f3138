/*
 * Checks the sentences that people read when a server refuses a job or a job fails while running.
 * Each table pairs a raw body or event from the server with the exact message expected, including
 * the order, shortening and redaction of its parts.
 */
import { expect, test } from "vitest";
import { madeInstance } from "../made-media.ts";
import { executionError, promptError } from "./comfy-errors.ts";

const instance = madeInstance("comfyui", "http://comfy.example", { apiKey: "secret-key" });

const notListed = (input_name: string) => ({
  type: "value_not_in_list",
  extra_info: { input_name, received_value: "x.pt" },
});
const node = (class_type: string, ...errors: object[]) => ({ class_type, errors });

// The first body has four nodes: the complaint about "mode" comes from two of them but is told
// once, and only the first line of "width\nmore" is kept. Blank details give way to the message,
// and the API key in a plain text error is replaced by asterisks.
test.each<[body: unknown, message: string]>([
  [
    {
      node_errors: {
        1: node("Loader", notListed("clip_name2"), notListed("mode")),
        2: node("Loader", notListed("mode")),
        3: node("Save", { type: "required_input_missing", extra_info: { input_name: "images" } }),
        4: node("Scale", { message: "Too big", details: "width\nmore" }, {}),
      },
    },
    'Missing model x.pt. Loader: "x.pt" isn\'t a valid mode. Save is missing its images input. Scale: Too big (width). Scale: not valid',
  ],
  [
    { error: { type: "missing_node_type", extra_info: { class_type: "Upscaler" } } },
    "Painter has no Upscaler. Install it on the server, or update ComfyUI.",
  ],
  [{ error: { message: "No outputs", details: " " } }, "Painter refused the job: No outputs"],
  [{ error: "Key secret-key is wrong\n…" }, "Painter refused the job: Key *** is wrong"],
  [[], "Painter refused the job."],
])("a refused job: %#", (body, message) => {
  expect(promptError(instance, body)).toEqual({
    code: "provider_error",
    message,
    retryable: false,
  });
});

// A text of 301 characters is cut to 300 and gets an ellipsis. "No room for it" contains the
// letters "oom" but must not be taken for a lack of memory.
test.each<[data: Readonly<Record<string, unknown>>, message: string]>([
  [
    { exception_type: "FileNotFoundError", exception_message: "a.png", node_type: "LoadImage" },
    "LoadImage can't find a file on Painter: a.png",
  ],
  [
    { exception_message: `${"é".repeat(301)}\nat` },
    `A node failed on Painter: ${"é".repeat(300)}…`,
  ],
  [{ exception_type: "KeyError" }, "A node failed on Painter: KeyError"],
  [{ exception_message: "No room for it" }, "A node failed on Painter: No room for it"],
])("a failed job: %#", (data, message) => {
  expect(executionError(instance, data).message).toBe(message);
});
