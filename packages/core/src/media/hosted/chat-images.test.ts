/*
 * Checks the OpenRouter adapter from listing to finished job, against a simulated service that has
 * both a list for pictures and one for chats. Most of the jobs take their capabilities from
 * listModels first, since the family and the previews flag found there decide the route and
 * whether a stream is asked for. The later tests replace the service's answers to cover a stream
 * that didn't come and chats that ended without a picture.
 */
import { OpenRouterImages } from "@velmora/testkit/media-server/openrouter-images";
import { expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialHosted } from "./trial-hosted.ts";

const picture = { bytes: new Uint8Array([1, 2]), mime: "image/png", name: "a.png" };

/**
 * "painter" sets nearly every parameter that is read, "plain" has no ratio besides "auto" and so
 * falls back to fixed sizes, and "vector-painter" has to be missing from the result because of its
 * name.
 */
const models = [
  {
    id: "painter",
    name: "The Painter",
    supports_streaming: true,
    supported_parameters: {
      aspect_ratio: { values: ["auto", "1:1", "16:9"] },
      resolution: { values: ["1K", "2K", "4K"] },
      input_references: { max: 3 },
      background: { values: ["transparent"] },
      seed: {},
    },
  },
  { id: "plain", supported_parameters: { aspect_ratio: { values: ["auto"] }, n: { max: 4 } } },
  { id: "vector-painter" },
];
/**
 * "painter" is here too, as a model for text only. If this entry won, its editing and its sizes
 * would be lost from the list.
 */
const chatModels = [
  { id: "painter", architecture: { input_modalities: ["text"] } },
  { id: "talker", architecture: { input_modalities: ["text", "image"] } },
];

test("each model is listed with what its better route takes", async () => {
  const service = new OpenRouterImages({ models, chatModels });
  const { adapter, server } = await trialHosted("openrouter", service, { models: ["mine"] });
  expect(await adapter.health()).toMatchObject({ ok: true });
  // The typed model comes first, then the pictures list, then what only the chat list has.
  // toMatchObject also checks the array's length, so an extra entry such as "vector-painter" would
  // fail here.
  expect(await adapter.listModels()).toMatchObject([
    { modelId: "mine", source: "default", capabilities: { sizes: { kind: "aspect" } } },
    {
      modelId: "painter",
      displayName: "The Painter",
      source: "detected",
      capabilities: {
        family: "hosted",
        sizes: { kind: "aspect", ratios: ["1:1", "16:9"], classes: ["1K", "2K"] },
        maxReferences: 3,
        edit: true,
        transparent: true,
        seed: true,
        previews: true,
      },
    },
    { modelId: "plain", capabilities: { sizes: { kind: "fixed" }, maxCount: 4, seed: false } },
    { modelId: "talker", capabilities: { family: "chat-completions", maxReferences: 4 } },
  ]);
  // The latest request must carry the attribution header too.
  expect(server.log.at(-1)?.headers.get("x-title")).toBe("Velmora");
});

test("a job takes its model's route", async () => {
  const service = new OpenRouterImages({ models, chatModels });
  const { adapter, server } = await trialHosted("openrouter", service);
  // The gap skips "plain", which stands between the two in the list.
  const [painter, , talker] = await adapter.listModels();
  // The listed capabilities are passed along with the id, because the adapter picks the route by
  // their family and not by the model's name.
  const make = async (model: typeof painter, more: Partial<ImageRequest>) => {
    if (!model) throw new Error("It isn't listed");
    const { modelId, capabilities } = model;
    const events = await allOf(
      adapter.generate(madeRequest({ model: modelId, capabilities, ...more })),
    );
    return events.map(({ type }) => type).join(" ");
  };
  const references = [picture];
  const url = "data:image/png;base64,AQI=";
  expect(await make(painter, { references, sizeClass: "2K", transparent: true })).toBe(
    "preview image usage finish",
  );
  // With toEqual the body may hold nothing more: one picture sends no count, and a ratio that
  // wasn't asked for doesn't appear. The stream is there because this model offers previews.
  expect(server.log.at(-1)?.json).toEqual({
    model: "painter",
    prompt: "A lighthouse",
    resolution: "2K",
    background: "transparent",
    output_format: "png",
    input_references: [{ type: "image_url", image_url: { url } }],
    stream: true,
  });
  // The chat route yields no preview, and its ratio sits inside image_config instead of at the top
  // of the body.
  expect(await make(talker, { references, aspectRatio: "16:9" })).toBe("image usage finish");
  expect(server.log.at(-1)?.json).toMatchObject({
    messages: [{ content: [{ text: "A lighthouse" }, { image_url: { url } }] }],
    image_config: { aspect_ratio: "16:9" },
  });
});

test("a picture that comes at once counts, although a stream was asked for", async () => {
  // The model supports streaming, so a stream is requested, but this answer is plain JSON. The
  // adapter has to go by what came back and read the picture and the cost from it.
  const answers = [{ json: { data: [{ b64_json: "AQI=" }], usage: { cost: 0.04 } } }];
  const { adapter } = await trialHosted("openrouter", new OpenRouterImages({ models, answers }));
  const [painter] = await adapter.listModels();
  const capabilities = painter?.capabilities;
  const request = madeRequest({ model: "painter", ...(capabilities && { capabilities }) });
  expect(await allOf(adapter.generate(request))).toEqual([
    { type: "image", bytes: new Uint8Array([1, 2]) },
    { type: "usage", costUsd: 0.04 },
    { type: "finish", reason: "done" },
  ]);
});

// Both chats send words and no picture. The finish reason alone decides between a refusal and a
// missing image, and the model's words end up in the message either way.
test.each([
  ["stop", { content: "What size?" }, "Painter sent no image: What size?"],
  ["content_filter", { content: "No." }, "Painter refused this: No."],
])("a chat that ends with %s and no picture", async (finish_reason, message, expected) => {
  const answers = [{ json: { choices: [{ finish_reason, message }] } }];
  const service = new OpenRouterImages({ chatModels, answers });
  const { adapter } = await trialHosted("openrouter", service);
  // Chat models are added after the others, so the last entry is "talker".
  const talker = (await adapter.listModels()).at(-1);
  const capabilities = talker?.capabilities;
  const request = madeRequest({ model: "talker", ...(capabilities && { capabilities }) });
  expect(await allOf(adapter.generate(request))).toMatchObject([{ error: { message: expected } }]);
});
