/*
 * Checks the limits, defaults and cross-field rules of the media schemas, mostly through
 * `safeParse`. Small valid records are declared first, and the tests spread them and change one
 * part, so that a refusal comes from that part alone. A personal server's draft gets its own
 * group, because it trims its name and limits the size of each workflow's graph. The last test
 * covers the short ids.
 */
import { describe, expect, test } from "vitest";
import type { z } from "zod";
import {
  AudioCapabilities,
  audioId,
  GeneratedImageMeta,
  ImageCapabilities,
  ImageModelOverride,
  ImageProgress,
  ImageProviderConfig,
  ImageSizes,
  ImageTuning,
  ImageWorkflow,
  ImageWorkflowSource,
  imageId,
  MAX_PERSONAL_WORKFLOW,
  PersonalImageProviderDraft,
  videoId,
} from "./images.ts";

const workflow = {
  id: "wf-0123456789ab",
  name: "Portrait",
  graph: {},
  map: { prompt: { node: "6", input: "text" } },
};
const provider = {
  id: "comfy",
  type: "comfyui",
  name: "ComfyUI",
  baseUrl: "http://127.0.0.1:8188",
};
const speech = { kinds: ["speech"] };
const meta = {
  id: "aud_01234567",
  blob: "01234567",
  mime: "audio/mpeg",
  width: 0,
  height: 0,
  prompt: "Hello",
  ref: "tts/one",
  modelName: "One",
};
const progress = { phase: "generating" };

// Each row holds a schema, a value it takes and one it refuses. Where there is a limit, the two
// mostly sit on either side of it: 200 steps pass and 201 fail, and a text of 512 * 1024 = 524,288
// characters passes while one more fails.
test.each<[string, z.ZodType, object, object]>([
  [
    "sizes by aspect ratio need a ratio, but no class",
    ImageSizes,
    { kind: "aspect", ratios: ["16:9"], classes: [] },
    { kind: "aspect", ratios: [], classes: ["1k"] },
  ],
  ["steps", ImageTuning, { steps: 200, guidance: 0 }, { steps: 201 }],
  ["speakers", AudioCapabilities, { ...speech, maxSpeakers: 10 }, { ...speech, maxSpeakers: 11 }],
  ["workflow id", ImageWorkflow, workflow, { ...workflow, id: "-wf" }],
  [
    "workflow text",
    ImageWorkflowSource,
    { text: "x".repeat(524_288) },
    { text: "x".repeat(524_289) },
  ],
  [
    "frame rate",
    ImageModelOverride,
    { video: { seconds: 600, fps: 240 } },
    { video: { fps: 24.5 } },
  ],
  ["a sound has no size", GeneratedImageMeta, meta, { ...meta, fps: 0 }],
  [
    "preview",
    ImageProgress,
    { ...progress, fraction: 1, preview: { mime: "image/png", data: "x".repeat(400_000) } },
    { ...progress, preview: { mime: "image/png", data: "x".repeat(400_001) } },
  ],
  ["provider address", ImageProviderConfig, provider, { ...provider, baseUrl: "127.0.0.1:8188" }],
])("%s: one passes, the other fails", (_, schema, good, bad) => {
  // Comparing the error, not `success`, makes a failure print the issues found.
  expect(schema.safeParse(good).error).toBeUndefined();
  expect(schema.safeParse(bad).success).toBe(false);
});

test("a provider's missing headers are its own, and it is on", () => {
  const first = ImageProviderConfig.parse(provider);
  const second = ImageProviderConfig.parse(provider);
  expect(first).toEqual({ ...provider, headers: {}, enabled: true });
  // `toEqual` can't tell a shared object from a separate one. With a shared default, a header
  // added to one provider would show up in the other.
  expect(first.headers).not.toBe(second.headers);
});

test("corrections of a workflow's abilities may name a single one", () => {
  expect(ImageWorkflow.parse({ ...workflow, capabilities: { edit: true } }).capabilities).toEqual({
    edit: true,
  });
  // The same object fails here because the full schema also needs fields such as `family` and
  // `sizes`; only the workflow's own field is partial.
  expect(ImageCapabilities.safeParse({ edit: true }).success).toBe(false);
});

describe("a person's own media server", () => {
  const draft = { ...provider, id: "u-0123456789", name: " Studio " };
  const withGraph = (length: number) => {
    // Makes the graph's JSON text exactly `length` characters long. The frame {"a":""} takes 8 of
    // them, so for 262,144 the string gets 262,136.
    const graph = { a: "x".repeat(length - JSON.stringify({ a: "" }).length) };
    return PersonalImageProviderDraft.safeParse({ ...draft, workflows: [{ ...workflow, graph }] });
  };

  test("has a name besides blanks", () => {
    expect(PersonalImageProviderDraft.parse(draft).name).toBe("Studio");
    expect(PersonalImageProviderDraft.safeParse({ ...draft, name: "   " }).success).toBe(false);
  });

  test("takes workflows of up to 256 KB", () => {
    expect(withGraph(MAX_PERSONAL_WORKFLOW).success).toBe(true);
    // The check covers the whole list, so the path stops at `workflows` and doesn't say which
    // workflow is too long.
    expect(withGraph(MAX_PERSONAL_WORKFLOW + 1).error?.issues).toMatchObject([
      { path: ["workflows"], message: "A workflow can be at most 256 KB." },
    ]);
  });
});

test("short ids hold the first eight digits of the file's hash", () => {
  // 16 digits four times give 64, the length of a SHA-256 in hex.
  const hash = "0123456789abcdef".repeat(4);
  expect([imageId(hash), videoId(hash), audioId(hash)]).toEqual([
    "img_01234567",
    "vid_01234567",
    "aud_01234567",
  ]);
});
