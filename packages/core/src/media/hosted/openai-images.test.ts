import { madePng } from "@velmora/testkit/media-server/made-png";
import { OpenAiImages } from "@velmora/testkit/media-server/openai-images";
import { XaiImages } from "@velmora/testkit/media-server/xai-images";
import { expect, test } from "vitest";
import { lookUp } from "../catalog/capability-table.ts";
import { OPENAI_MODELS } from "../catalog/openai-models.ts";
import { XAI_MODELS } from "../catalog/xai-models.ts";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import { fitParams } from "../making/fit-params.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { createOpenAiImages } from "./openai-images.ts";

const gpt = lookUp(OPENAI_MODELS, "gpt-image-1");
const picture = { bytes: new Uint8Array(madePng(8, 8)), mime: "image/png", name: "a.png" };

test("one picture comes with a preview, several come at once", async () => {
  const server = await trialMediaServer(
    new OpenAiImages({ models: ["gpt-image-1", "dall-e-3"], jobs: [{}, { revisedPrompt: "Red" }] }),
  );
  const adapter = createOpenAiImages(madeInstance("openai-images", server.url), { fetch });
  const types = async (request: Partial<ImageRequest>) =>
    (await allOf(adapter.generate(madeRequest(request)))).map(({ type }) => type).join(" ");
  const model = "gpt-image-1";
  expect(await types({ model, capabilities: gpt })).toBe("preview image usage finish");
  expect(server.log.at(-1)?.json).toMatchObject({ stream: true, quality: "medium" });
  expect(await types({ model, capabilities: gpt, count: 2 })).toBe("image image usage finish");
  expect(await types({ model: "dall-e-3", seed: 3 })).toBe("image usage finish");
  expect(server.log.at(-1)?.json).toMatchObject({ response_format: "b64_json", seed: 3 });
  const references = [picture, picture];
  expect(await types({ model, capabilities: gpt, references, mask: picture })).toBe(
    "preview image usage finish",
  );
  expect([...(server.log.at(-1)?.form?.keys() ?? [])].slice(-3)).toEqual([
    "image[]",
    "image[]",
    "mask",
  ]);
});

test("models are those that make pictures", async () => {
  const models = ["gpt-image-1", "gpt-4o", "gpt-4o-mini-tts", "flux-vision", "dall-e-3"];
  const server = await trialMediaServer(new OpenAiImages({ models, apiKey: "right" }));
  const list = async (more: object) => {
    const instance = madeInstance("openai-images", server.url, { apiKey: "right", ...more });
    const found = await createOpenAiImages(instance, { fetch }).listModels();
    return found.map(({ modelId, source }) => `${modelId} ${source}`);
  };
  expect(await list({ models: ["dall-e-3"] })).toEqual([
    "dall-e-3 default",
    "gpt-image-1 detected",
  ]);
  expect(await list({ apiKey: "wrong", models: ["mine"] })).toEqual(["mine default"]);
  expect(await list({ preset: "azure", models: ["mine"] })).toEqual(["mine default"]);
  const wrong = madeInstance("openai-images", server.url, { apiKey: "wrong" });
  expect(await createOpenAiImages(wrong, { fetch }).health()).toMatchObject({
    ok: false,
    error: "Painter rejected the credentials (401): Incorrect API key provided.",
  });
});

test("each service gets the fields that it knows", async () => {
  const sent = async (preset: string, request: Partial<ImageRequest>) => {
    const asked: { url: string; headers: unknown; body: unknown }[] = [];
    const answer = async (url: unknown, { headers, body }: RequestInit = {}) => {
      asked.push({ url: String(url), headers, body: JSON.parse(String(body)) });
      return Response.json({ data: [{ respect_moderation: false }] });
    };
    const instance = madeInstance("openai-images", "http://s", { preset, apiKey: "k" });
    const adapter = createOpenAiImages(instance, { fetch: answer });
    const events = await allOf(adapter.generate(madeRequest(request)));
    expect(events).toMatchObject([
      { reason: "refused", error: { message: "Painter refused this." } },
    ]);
    return asked[0];
  };
  const size = { width: 512, height: 768, aspectRatio: "2:3", sizeClass: "1k", seed: 7 };
  expect(await sent("xai", { ...size, references: [picture] })).toMatchObject({
    url: "http://s/v1/images/edits",
    body: { aspect_ratio: "2:3", resolution: "1k", image: { type: "image_url" } },
  });
  const capabilities = lookUp(XAI_MODELS, "grok-imagine-image");
  expect(await sent("xai", { capabilities, references: [picture, picture] })).toMatchObject({
    body: { images: [{}, {}] },
  });
  const kontext = { model: "FLUX.1-kontext-pro", references: [picture, picture] };
  expect(await sent("together", { ...size, ...kontext })).toMatchObject({
    url: "http://s/v1/images/generations",
    body: { width: 512, seed: 7, image_url: expect.stringContaining("data:image/png") },
  });
  expect(await sent("recraft", size)).toMatchObject({ body: { size: "2:3", random_seed: 7 } });
  expect(await sent("azure", { model: "my deployment" })).toMatchObject({
    url: "http://s/openai/deployments/my%20deployment/images/generations?api-version=2025-04-01-preview",
    headers: { "api-key": "k" },
  });
});

test("each of xAI's models is asked for no more than it takes", async () => {
  const server = await trialMediaServer(new XaiImages());
  const settings = { preset: "xai", apiKey: "right-key" };
  const adapter = createOpenAiImages(madeInstance("openai-images", server.url, settings), {
    fetch,
  });
  for (const { modelId, capabilities } of await adapter.listModels()) {
    const { aspectRatio, references: most } = fitParams(capabilities, {
      aspectRatio: "21:9",
      references: 9,
    });
    const references = Array(most).fill(picture);
    const fitted = { references, ...(aspectRatio && { aspectRatio }) };
    const request = madeRequest({ ...fitted, model: modelId, capabilities });
    const events = await allOf(adapter.generate(request));
    expect([modelId, events.at(-1)]).toEqual([modelId, { type: "finish", reason: "done" }]);
  }
  const asked = server.log.flatMap(({ json }) => json?.aspect_ratio ?? []);
  expect(asked).toEqual(["21:9", "20:9"]);
});

test("a picture's address is read with the key only on the service's own host", async () => {
  const urls = ["http://s/a.png", "https://cdn.example/a.png"];
  const keys: unknown[] = [];
  const adapter = createOpenAiImages(madeInstance("openai-images", "http://s", { apiKey: "k" }), {
    fetch: async (url, { headers } = {}) => {
      if (String(url).endsWith("generations")) {
        return Response.json({ data: urls.map((address) => ({ url: address })) });
      }
      keys.push(url, headers);
      return new Response("picture");
    },
  });
  const events = await allOf(adapter.generate(madeRequest()));
  expect(events).toMatchObject([
    { bytes: new Uint8Array(Buffer.from("picture")) },
    { url: urls[1] },
    { reason: "done" },
  ]);
  expect(keys).toEqual([urls[0], { authorization: "Bearer k" }]);
});

test.each([
  [400, "Your request was rejected by our safety system.", "refused", "provider_refused"],
  [500, "Our safety system is down.", "error", "provider_busy"],
  [429, "Slow down.", "error", "provider_busy"],
])("a failed status %i: %s", async (status, message, reason, code) => {
  const server = await trialMediaServer(new OpenAiImages({ jobs: [{ status, message }] }));
  const adapter = createOpenAiImages(madeInstance("openai-images", server.url), { fetch });
  const request = madeRequest({ model: "gpt-image-1", capabilities: gpt });
  expect(await allOf(adapter.generate(request))).toMatchObject([{ reason, error: { code } }]);
});
