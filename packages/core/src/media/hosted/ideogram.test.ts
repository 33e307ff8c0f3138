/*
 * Checks the Ideogram adapter end to end: which route and fields each model's request turns into,
 * and how answers become events. A table pairs a model and a partial request with the expected
 * action and the form's field names in order. The second test plays three scripted answers in turn
 * to tell a refusal from an ordinary failure.
 */
import { Ideogram } from "@velmora/testkit/media-server/ideogram";
import { madePng } from "@velmora/testkit/media-server/made-png";
import { expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialHosted } from "./trial-hosted.ts";

const image = { bytes: new Uint8Array(madePng(8, 8)), mime: "image/png", name: "a.png" };
const size = { width: 1024, height: 2048 };

// An empty field list stands for a JSON body, which has no form to read. In the inpaint row the
// aspect ratio is set and yet missing from the fields, because that route isn't given it. The last
// row turns three pictures into one `image` and two guides.
test.each<[model: string, request: Partial<ImageRequest>, route: string, fields: string[]]>([
  ["ideogram-4", { ...size, quality: "draft", count: 4 }, "generate", []],
  [
    "ideogram-4",
    { ...size, seed: 3, references: [image] },
    "remix",
    ["prompt", "seed", "rendering_speed=default", "resolution=1024x2048", "image"],
  ],
  [
    "ideogram-3",
    { references: [image], mask: image, aspectRatio: "16x9" },
    "inpaint",
    ["prompt", "image", "mask"],
  ],
  [
    "ideogram-3",
    { references: [image], aspectRatio: "16x9", negativePrompt: "fog" },
    "remix",
    ["prompt", "aspect_ratio=16x9", "negative_prompt=fog", "image"],
  ],
  [
    "ideogram-4-5",
    { ...size, count: 4, quality: "high", transparent: true },
    "generate",
    ["prompt", "num_images=4", "quality=high", "size=1024x2048", "background=transparent"],
  ],
  [
    "ideogram-4-5",
    { references: [image, image, image], mask: image },
    "precise-edit",
    ["prompt", "image", "reference_images", "reference_images", "mask"],
  ],
])("%s is asked as it wants: %#", async (model, request, route, fields) => {
  const { adapter, server } = await trialHosted("ideogram", new Ideogram());
  const events = await allOf(adapter.generate(madeRequest({ model, ...request })));
  // The server's prompt differs from the "A lighthouse" that was asked for, so it is passed on as
  // the revised one.
  expect(events).toEqual([
    { type: "image", url: expect.any(String), seed: 5, revisedPrompt: "A tall lighthouse" },
    { type: "finish", reason: "done" },
  ]);
  const [asked] = server.log;
  expect(asked?.url.pathname).toBe(`/v2/image/${route}/${model}`);
  // Text fields are written with their value, such as "size=1024x2048". Prompt, seed and files
  // stand by name alone, so their presence and place are checked but not what they hold.
  const sent = [...(asked?.form ?? [])].map(([name, value]) =>
    typeof value === "string" && name !== "prompt" && name !== "seed" ? `${name}=${value}` : name,
  );
  expect(sent).toEqual(fields);
  // Reached by the first row alone. "draft" must have become "turbo", and the unset seed must
  // leave no field behind.
  if (asked?.json) {
    expect(asked.json).toEqual({
      prompt: "A lighthouse",
      rendering_speed: "turbo",
      resolution: "1024x2048",
      num_images: 4,
    });
  }
});

test("only unsafe pictures are a refusal", async () => {
  const unsafe = { url: "https://pictures.test/1.png", is_image_safe: false };
  // Its prompt is the one requested, so the image event below must carry no `revisedPrompt`.
  const safe = { ...unsafe, is_image_safe: true, prompt: "A lighthouse" };
  // Each call of `make` uses up the next answer, so the three expectations have to stay in this
  // order.
  const answers = [
    { json: { data: [unsafe] } },
    { json: { data: [unsafe, safe] } },
    { status: 400, json: { error: "Our safety check wants a prompt." } },
  ];
  const { adapter } = await trialHosted("ideogram", new Ideogram({ answers }));
  const make = () => allOf(adapter.generate(madeRequest({ model: "ideogram-3" })));
  expect(await make()).toMatchObject([{ error: { message: "Painter refused this." } }]);
  // One safe picture is enough for success, and the unsafe one beside it is dropped without a
  // word.
  expect(await make()).toEqual([
    { type: "image", url: unsafe.url },
    { type: "finish", reason: "done" },
  ]);
  // The words "safety check" in the error must not make it a refusal: for this service the status
  // decides, and 400 isn't the one.
  expect(await make()).toMatchObject([{ reason: "error", error: { code: "provider_error" } }]);
});
