/*
 * Tests picture making from the handler call down to the requests that a scripted media server
 * receives. The studio helper joins a chat model that follows rules, a painter service and a
 * signed-in root; send starts a turn, and idle approves calls until the turns are over and returns
 * the tool results. The last test does without studio, because there the pictures come from a
 * server that a person's own computer lends. Expectations read the event stream, the library, the
 * database and the media server's log.
 */
import { createHash } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { RunEvent } from "@velmora/protocol/domain";
import { imageId } from "@velmora/protocol/images";
import type { Part } from "@velmora/protocol/messages";
import { newPersonalProviderId } from "@velmora/protocol/models";
import { madePng } from "@velmora/testkit/media-server/made-png";
import { OpenAiImages, type ScriptedJob } from "@velmora/testkit/media-server/openai-images";
import type { Rule } from "@velmora/testkit/model-server/script";
import sharp from "sharp";
import { expect, test } from "vitest";
import { trialMediaServer } from "../../media/trial-media-server.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { trialDevice } from "../../workspaces/devices/trial-device.ts";
import { trialBackend } from "./trial-backend.ts";

const KEY = "sk-paint-123456";

/** A backend with a media service, and a model that follows these rules. */
async function studio(rules: readonly Rule[], jobs: readonly ScriptedJob[] = []) {
  // The second model is there to be ignored: the first test expects gpt-image-1.5 alone in the
  // list.
  const painter = new OpenAiImages({ models: ["gpt-image-1.5", "whisper-1"], apiKey: KEY, jobs });
  const images = await trialMediaServer(painter);
  // The catch-all "Done." comes after the test's own rules, so it ends a turn once none of them
  // matches, for instance after a tool result.
  const chat = await trialServer({
    // Its name gets it every field of a tool.
    models: [{ id: "grok-4" }],
    rules: [...rules, { reply: [{ text: "Done." }] }],
  });
  const { person, services } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const text = { id: "local", type: "openai-compatible", name: "Ours" } as const;
  await root.call("providers.save", { ...text, baseUrl: chat.url("openai-compatible") });
  const draft = {
    id: "paint",
    type: "openai-images",
    name: "Painter",
    baseUrl: `${images.url}/`,
    apiKey: KEY,
  } as const;
  const saved = await root.call("imageProviders.save", draft);
  // What comes back names an entry in the secret store, not the key that was sent.
  expect(saved.apiKey).toContain("secret:image-provider-paint");

  const { id: sessionId } = await root.call("sessions.create", {
    mode: "chat",
    model: "local/grok-4",
  });
  const events = root.hear("session.event");
  async function send(parts: Part[]) {
    await root.call("chat.send", { sessionId, parts });
  }
  /** Agrees to every call, until nothing goes on any more. */
  async function idle() {
    // The count spans the whole backend, so no other conversation may be running while a test
    // waits here.
    while (services.chat.activity().turns > 0) {
      // Subscribing again on each round is how a call that waits for permission is found; without
      // the answer below, the turn would stay open and this loop would not end.
      const { pending } = await root.call("sessions.subscribe", { id: sessionId });
      if (pending) {
        const answer = { behavior: "allow" } as const;
        await root.call("chat.respond", { sessionId, interactionId: pending.id, answer });
      }
      await sleep(10);
    }
    // Read after the last turn has ended, and from the whole conversation, so results of earlier
    // turns come first.
    const { messages } = await root.call("sessions.subscribe", { id: sessionId });
    return messages.flatMap(({ parts }) => parts.filter((part) => part.type === "tool_result"));
  }
  const progress = () =>
    events.flatMap(({ event }: { event: RunEvent }) =>
      event.type === "tool_progress" ? event.progress : [],
    );
  return { root, person, services, painter, images, draft, sessionId, send, idle, progress };
}

test("a model's call makes a picture, which is shown, priced and kept", async () => {
  const args = { prompt: "A lighthouse!", aspect_ratio: "3:2", count: 2, seed: 3 };
  const { root, send, idle, progress, services } = await studio([
    { match: { last: "Paint" }, reply: [{ call: "GenerateImage", args }] },
  ]);
  expect(await root.call("imageModels.list", {})).toMatchObject([
    { ref: "paint/gpt-image-1.5", source: "detected", capabilities: { mask: true } },
  ]);
  await send([{ type: "text", text: "Paint" }]);
  const [result] = await idle();
  // The text reflects the arguments: count 2 gives two ids, the ratio 3:2 becomes 1536×1024, and
  // the seed is answered with a remark instead of a failure.
  expect(result?.content[0]).toMatchObject({
    text: expect.stringMatching(
      /^Generated 2 images with gpt-image-1\.5 \(1536×1024, [\d.]+ s\): img_\w{8}, img_\w{8}\. They're on screen.*\nThis model can't repeat a seed\.$/,
    ),
  });
  // The first content entry is the text checked above, so the pictures start at index 1.
  expect(result?.content.slice(1)).toMatchObject([{ type: "image" }, { type: "image" }]);
  const phases = progress().map(({ phase }) => phase);
  // The phases between are not pinned down, because how many progress events arrive depends on
  // timing.
  expect([phases[0], new Set(phases).has("generating")]).toEqual(["queued", true]);
  expect(progress().at(-1)?.images).toHaveLength(2);

  const library = await root.call("generatedImages.list", { query: "lighthouse!" });
  expect(library.items).toMatchObject([
    { prompt: "A lighthouse!", width: 1536, ref: "paint/gpt-image-1.5", sessionMode: "chat" },
    {},
  ]);
  const use = services.database.get(
    "SELECT images, cost_usd AS cost FROM usage_events WHERE provider_id = 'paint'",
  );
  // Usage counts pictures, not calls: one call with count 2 is recorded as 2 images, with the cost
  // of both together.
  expect(use).toEqual({ images: 2, cost: 0.03225 });
});

test("people see the models that aren't hidden, and admins what they try out", async () => {
  const { root, person, services, draft } = await studio([]);
  const ada = await person("ada");
  // Results stay in the order root, ada, so [1, 0] means that the admin still sees the hidden
  // model and ada doesn't.
  const seen = () =>
    Promise.all(
      [root, ada].map(async (window) => (await window.call("imageModels.list", {})).length),
    );
  expect(await seen()).toEqual([1, 1]);
  const path = ["imageModels", "overrides", "paint/gpt-image-1.5", "hidden"];
  await root.call("settings.set", { path, value: true });
  expect(await seen()).toEqual([1, 0]);

  const made = await root.call("imageProviders.tryImage", { draft: { ...draft, apiKey: "" } });
  expect(made).toMatchObject({ mime: "image/png", width: 1024 });
  // Asks on behalf of whoever is signed in at that window. Trying out a picture grants the new
  // blob to the caller, so root may read it and ada may not.
  const canRead = async (window: typeof root) =>
    services.blobAccess.canRead((await window.call("account.get", {})).id, made.blob);
  expect([await canRead(root), await canRead(ada)]).toEqual([true, false]);
  await expect(root.call("imageProviders.parseWorkflow", { text: "{" })).rejects.toMatchObject({
    data: { code: "workflow_refused" },
  });
  const wrong = { ...draft, apiKey: "wrong-1234" };
  await expect(root.call("imageProviders.tryImage", { draft: wrong })).rejects.toThrow(
    "Painter has no image models to try.",
  );
  // The chat provider in studio already goes by the id "local", so a media provider can't take it
  // as well.
  await expect(root.call("imageProviders.save", { ...draft, id: "local" })).rejects.toThrow(
    "choose another",
  );
  await root.call("imageProviders.remove", { id: "paint" });
  expect(await root.call("imageProviders.status", {})).toEqual([]);
  // Removing the provider has to take its stored key along, or the key would outlive its use.
  expect(services.secrets.has("image-provider-paint")).toBe(false);
});

test("only the area that the person marked is changed", async () => {
  const picture = madePng(600, 400);
  // The mask is 300×200, half the picture's size in both directions. Its upper 100 rows are white
  // and the rest stays black.
  const brushed = await sharp({
    create: { width: 300, height: 200, channels: 3, background: "#000" },
  })
    .composite([{ input: madePng(300, 100, [255, 255, 255]), top: 0, left: 0 }])
    .png()
    .toBuffer();
  // The hashes are worked out here because the scripted call needs both ids before studio has
  // built a backend to store the pictures in.
  const [image, mask] = [picture, brushed].map((bytes) => ({
    blob: createHash("sha256").update(bytes).digest("hex"),
    mime: "image/png",
  }));
  // Array destructuring may give undefined as far as the types know; this narrows both and fails
  // the test if it ever happens.
  if (!image || !mask) return expect.unreachable();
  const ids = [imageId(image.blob), imageId(mask.blob)];
  const args = { prompt: "The same at night", reference_images: [ids[0]], mask: ids[1] };
  const { root, services, send, idle, images } = await studio([
    { match: { last: "night" }, reply: [{ call: "GenerateImage", args }] },
  ]);
  const { id: userId } = await root.call("account.get", {});
  // Stores the very bytes hashed above, so the blobs match the ids in the script, and grants them
  // to root before a message refers to them.
  for (const bytes of [picture, brushed]) {
    const { sha256 } = await services.blobs.put(bytes, "image/png");
    services.blobAccess.grant(userId, sha256);
  }
  await send([
    { type: "image", ...image },
    { type: "text", text: "Look" },
  ]);
  // The first turn has to be over before the area is sent. "Look" doesn't match the rule for
  // "night", so this turn makes no picture and leaves no tool result.
  await idle();
  await send([
    { type: "context", text: "", notice: { kind: "area", image, mask } },
    { type: "text", text: "Make it night" },
  ]);
  const [result] = await idle();
  expect(result?.content[0]).toMatchObject({ text: expect.stringMatching(/^Generated an image/) });
  const { url, form } = images.log.at(-1) ?? {};
  expect(url?.pathname).toBe("/v1/images/edits");
  // Both files have to reach the edits endpoint, the picture before its mask. Looking at the last
  // two keys leaves the other form fields open.
  expect([...(form?.keys() ?? [])].slice(-2)).toEqual(["image", "mask"]);
});

test("a job stops when the person does", async () => {
  const call = { call: "GenerateImage", args: { prompt: "Slow" } };
  // The job would take a minute, far longer than the test needs to step in and stop it.
  const { root, painter, images, sessionId, send, idle } = await studio(
    [{ match: { last: "Paint" }, reply: [call] }],
    [{ waitMs: 60_000 }],
  );
  await send([{ type: "text", text: "Paint" }]);
  // Not awaited yet: it has to go on approving in the background, or the call might never get as
  // far as the media server.
  const done = idle();
  // Stopping before the POST has arrived would prove nothing about a running job.
  while (!images.log.some(({ method }) => method === "POST")) await sleep(5);
  await root.call("chat.stop", { sessionId });
  await done;
  // The server notices the broken connection a little after chat.stop returns, hence the poll.
  await expect.poll(() => painter.stopped).toBe(1);
  expect(await root.call("generatedImages.list", {})).toMatchObject({ items: [] });
});

test("a person's own server makes pictures through their computer, and costs nothing", async () => {
  const home = await trialMediaServer(new OpenAiImages({ models: ["gpt-image-1.5"] }));
  const id = newPersonalProviderId();
  const args = { prompt: "A boat", model: `${id}/gpt-image-1.5` };
  const { services, signUp, window } = await trialBackend({ surface: "web" });
  await signUp("root");
  const token = await signUp("ada");
  const desktop = window(token, { client: { clientKind: "desktop", deviceId: "laptop" } });
  const { id: userId } = await desktop.call("account.get", {});
  // The laptop lends its http access under the same id that the provider is saved with below. It
  // is attached before the save, which reports online: true.
  trialDevice((socket) => services.deviceLinks.attach(userId, "laptop", socket), {
    hello: { services: ["runner", "http", "ws"] },
    lending: { http: [{ id, baseUrl: home.url }] },
  });
  const draft = { id, type: "openai-images", name: "Home", baseUrl: home.url } as const;
  expect(await desktop.call("personalImageProviders.save", draft)).toMatchObject({ online: true });
  expect(await desktop.call("imageModels.list", {})).toMatchObject([{ ref: args.model }]);

  const { id: sessionId } = await desktop.call("sessions.create", { mode: "chat" });
  const { signal } = new AbortController();
  const context = { sessionId, messageId: "m", callId: "c", signal, emit: () => {} };
  // Calls the service directly, with made-up message and call ids, so no chat model is needed.
  const { generated } = await services.images.generate(args, context);
  expect(generated).toMatchObject([{ ref: args.model, width: 1024 }]);
  // The property has to be missing altogether; a cost of 0 would fail here.
  expect(generated?.[0]).not.toHaveProperty("costUsd");
  expect(home.log.at(-1)?.url.pathname).toBe("/v1/images/generations");
});
