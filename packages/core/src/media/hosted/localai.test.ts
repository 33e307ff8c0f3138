/*
 * Checks how the adapter for OpenAI-like pictures behaves once its preset is "localai". The first
 * test catches the outgoing requests and compares address and JSON body, for a new picture and for
 * a changed one. The second lists models from a server that can tell what they are for, and from
 * one that can't.
 */
import { madePng } from "@velmora/testkit/media-server/made-png";
import { expect, test } from "vitest";
import { lookUp } from "../catalog/capability-table.ts";
import { OPENAI_MODELS } from "../catalog/openai-models.ts";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import { createOpenAiImages } from "./openai-images.ts";

/**
 * Its shape differs from the 512x512 requested below, which shows whose size is sent.
 */
const bytes = new Uint8Array(madePng(320, 640));
/**
 * Both 320 and 640 are multiples of 8 within 256 to 2048, so the picture's size fits without
 * rounding.
 */
const sizes = { kind: "free", min: 256, max: 2048, multiple: 8, base: 512 } as const;

test("LocalAI gets the fields that it reads, and changes pictures where it makes them", async () => {
  const asked: { url: string; json: unknown }[] = [];
  const adapter = createOpenAiImages(
    madeInstance("openai-images", "http://s", { preset: "localai" }),
    {
      fetch: async (url, { body } = {}) => {
        // Parsing the body also proves that it is JSON: a form would throw here.
        asked.push({ url: String(url), json: JSON.parse(String(body)) });
        return Response.json({ data: [{ b64_json: "aGV5" }] });
      },
    },
  );
  const url = "http://s/v1/images/generations";
  const shared = { model: "scripted", response_format: "b64_json" };
  const tuning = { steps: 20 };
  await allOf(adapter.generate(madeRequest({ prompt: "a|b", negativePrompt: "blur", tuning })));
  // The bar inside the prompt becomes a comma, so the one bar left is the border to the negative
  // prompt. `pop` empties the list for the next request.
  expect(asked.pop()).toEqual({ url, json: { ...shared, prompt: "a,b|blur", step: 20 } });

  const request = madeRequest({
    // A server's model may bear the name of one that streams.
    capabilities: { ...lookUp(OPENAI_MODELS, "gpt-image-1"), family: "local", sizes },
    references: [{ bytes, mime: "image/png", name: "a.png" }],
    width: 512,
    height: 512,
  });
  expect(await allOf(adapter.generate(request))).toMatchObject([
    { type: "image" },
    { reason: "done" },
  ]);
  const file = Buffer.from(bytes).toString("base64");
  // The size follows the picture, not the 512x512 asked for, and the file is bare base64 without a
  // data URL's prefix.
  const json = { ...shared, prompt: "A lighthouse", size: "320x640", file };
  expect(asked.pop()).toEqual({ url, json });
});

test("LocalAI's models are those that it says make pictures", async () => {
  const capable = [
    { id: "dreamshaper-xl", capabilities: ["image"] },
    { id: "llama", capabilities: ["chat", "embeddings"] },
  ];
  // Serves the given answers by their path after "/v1"; a path that isn't listed gets a 404, as
  // from a server without that route.
  const listed = async (answers: Readonly<Record<string, object>>) => {
    const instance = madeInstance("openai-images", "http://s", {
      preset: "localai",
      models: ["dreamshaper-xl", "mine"],
    });
    const fetch = async (url: unknown) => {
      const answer = answers[String(url).slice("http://s/v1".length)];
      return answer ? Response.json(answer) : new Response("", { status: 404 });
    };
    const models = await createOpenAiImages(instance, { fetch }).listModels();
    return models.map(({ modelId, source, capabilities }) => ({ modelId, source, capabilities }));
  };
  // "dreamshaper-xl" is both typed in and detected. It must appear once, with what was detected
  // about it, while "mine" keeps the plain local capabilities.
  expect(await listed({ "/models/capabilities": { data: capable } })).toMatchObject([
    { modelId: "mine", source: "default", capabilities: { family: "local", edit: false } },
    {
      modelId: "dreamshaper-xl",
      source: "detected",
      capabilities: { family: "sdxl", edit: true, defaults: { steps: 30 }, negativePrompt: true },
    },
  ]);
  // Without the capabilities route the ordinary list is used: "llama" is dropped, "flux.1-dev"
  // stays, and both typed models come first.
  const models = { data: [{ id: "llama" }, { id: "flux.1-dev" }] };
  const ids = (await listed({ "/models": models })).map(({ modelId }) => modelId);
  expect(ids).toEqual(["dreamshaper-xl", "mine", "flux.1-dev"]);
});
