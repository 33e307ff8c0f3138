/*
 * Drives the ChatGPT picture adapter against a played service and checks both the events it gives
 * and the requests it sends. The cases cover the detour through a text model with a tool, replies
 * that end without a picture, a plan that is turned down, and an adapter made without a sign-in.
 * All but the last build the adapter with trialHosted, so the server's log shows which routes were
 * asked and how often.
 */
import { ChatGptImages } from "@velmora/testkit/media-server/chatgpt-images";
import { expect, test } from "vitest";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import { createResponsesImage } from "./responses-image.ts";
import { trialHosted } from "./trial-hosted.ts";

const picture = { bytes: new Uint8Array([1, 2]), mime: "image/png", name: "a.png" };

// Of the three models, "hidden" is dropped for its visibility, and "unsorted" has no priority and
// so sorts behind "first" with its 0.
test("without a route for pictures, one model with a tool makes them all", async () => {
  const models = [
    { slug: "unsorted", visibility: "list" },
    { slug: "hidden", visibility: "hide", priority: 0 },
    { slug: "first", visibility: "list", priority: 0 },
  ];
  const service = new ChatGptImages({ hasImagesRoute: false, models });
  const { adapter, server } = await trialHosted("chatgpt", service);
  const request = madeRequest({
    references: [picture],
    width: 1024,
    height: 1536,
    quality: "high",
  });
  // Two requests run at once on one adapter. Each tries the images route for itself, hence two
  // edits in the log, but they share one lookup of the models.
  const [events] = await Promise.all([1, 2].map(() => allOf(adapter.generate(request))));
  expect(events).toMatchObject([
    { type: "progress" },
    { type: "preview", mime: "image/png" },
    { type: "image", revisedPrompt: "A tall lighthouse" },
    { type: "finish", reason: "done" },
  ]);
  const asked = (route: string) => server.log.filter(({ url }) => url.pathname.endsWith(route));
  expect(asked("/images/edits")).toHaveLength(2);
  expect(asked("/models")).toHaveLength(1);
  // Index 1 is the second request's call, so this also shows that the shared choice reached it.
  // The bytes 1 and 2 are "AQI=" in base64.
  expect(asked("/responses")[1]?.json).toMatchObject({
    model: "first",
    input: [{ content: [{ text: "A lighthouse" }, { image_url: "data:image/png;base64,AQI=" }] }],
    tools: [{ type: "image_generation", size: "1024x1536", quality: "high" }],
  });
});

const words = (delta: string) => [{ type: "response.output_text.delta", delta }];

// The first two replies are plain text that ends without a picture: one sounds like a refusal, the
// other is passed on as the reason that no picture came. The last two are events that end the
// reply themselves, and those may be tried again.
test.each([
  [words("That is prohibited."), "Painter refused this: That is prohibited.", false],
  [words("What size?"), "Painter sent no image: What size?", false],
  [
    [{ type: "response.failed", response: { error: { code: "server_error", message: "Oh" } } }],
    "Painter is busy or unavailable: Oh",
    true,
  ],
  [
    [{ type: "response.incomplete", response: { incomplete_details: { reason: "time" } } }],
    "Painter sent no image: time",
    true,
  ],
])("a reply without a picture: %j", async (reply, message, retryable) => {
  const service = new ChatGptImages({ hasImagesRoute: false, replies: [reply] });
  const { adapter } = await trialHosted("chatgpt", service);
  expect(await allOf(adapter.generate(madeRequest()))).toMatchObject([
    { error: { message, retryable } },
  ]);
});

// The word "blocked" could pass for a refusal, but the body also names the tool, which makes it a
// provider error.
test("a plan without pictures isn't a refusal", async () => {
  const detail = "Tool choice 'image_generation' is blocked.";
  const service = new ChatGptImages({ answers: [{ status: 400, json: { detail } }] });
  const { adapter, server } = await trialHosted("chatgpt", service);
  const message = `The ChatGPT Plan backend didn't accept this image request (400), so images may not be available on this plan through Velmora. It said: Painter request failed (400): ${detail}`;
  expect(await allOf(adapter.generate(madeRequest()))).toMatchObject([
    { reason: "error", error: { code: "provider_error", message } },
  ]);
  // A 400 counts as the images route's answer, so the responses route is never tried.
  expect(server.log).toHaveLength(1);
});

test("a backend without the sign-in says so", async () => {
  const instance = madeInstance("responses-image", "https://chatgpt.test");
  // Made directly and without the chatgpt dependency, which trialHosted would have filled in.
  const adapter = createResponsesImage(instance, { fetch });
  const message = "This backend has no way to sign in with ChatGPT.";
  expect(await adapter.listModels()).toEqual([]);
  expect(await adapter.health()).toMatchObject({ ok: false, error: message });
  expect(await allOf(adapter.generate(madeRequest()))).toMatchObject([{ error: { message } }]);
});
