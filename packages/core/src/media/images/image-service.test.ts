/*
 * Runs ImageService against scripted jobs in place of a real image service and checks mostly the
 * sentences that generate hands back to the calling model. The helper studio builds the service on
 * a trial's dependencies, so a test can also look at the database, the blobs and the clock behind
 * it. A script yields the events of an attempt, and the pauses between attempts are read from
 * clock.waits. A turn begins with say; the limits are filled by generating or by writing usage
 * rows directly.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { imageId } from "@velmora/protocol/images";
import { madePng } from "@velmora/testkit/media-server/made-png";
import { expect, test } from "vitest";
import { imageDependencies } from "../../backend/areas/media-dependencies.ts";
import { newMessage } from "../../sessions/new-message.ts";
import type { GenerateImageInput } from "../../tools/generate-media/generate-image-tool.ts";
import { textOf, trialStudio } from "../making/trial-studio.ts";
import type { ImageEvent, ImageRequest } from "../media-adapter.ts";
import type { ScriptedJob } from "../scripted-dialect.ts";
import { ImageService } from "./image-service.ts";

type Models = Readonly<Record<string, Partial<ImageCapabilities>>>;

/**
 * A retryable failure. Whether another attempt follows depends on the rest: a hosted service gets
 * three, a server at home one, and none follows once a picture has come.
 */
const busy: ImageEvent = {
  type: "finish",
  reason: "error",
  error: { code: "provider_busy", message: "Too busy.", retryable: true },
};
const refused: ImageEvent = {
  type: "finish",
  reason: "refused",
  error: { code: "provider_refused", message: "Studio refused this: No." },
};
const picture = (colour = 1): ImageEvent => ({
  type: "image",
  bytes: new Uint8Array(madePng(64, 32, [colour, 2, 3])),
});

/** A session whose pictures are made by a script. */
async function studio({
  models = { paint: { maxCount: 4 } },
  job = async function* () {
    yield picture();
  },
  generation = {},
  baseUrl,
}: {
  models?: Models;
  job?: ScriptedJob;
  generation?: object;
  baseUrl?: string;
} = {}) {
  const imageGeneration = { enabled: true, maxImagesPerTurn: 8, ...generation };
  const trial = await trialStudio({ models, job, baseUrl, settings: { imageGeneration } });
  const { services, registry, clock, context } = trial;
  const { sessionId } = context;
  const images = new ImageService({ ...imageDependencies(services), registry, clock });
  const generate = async (input: Partial<GenerateImageInput> = {}, within = sessionId) =>
    textOf(
      await images.generate({ prompt: "A boat", ...input }, { ...context, sessionId: within }),
    );
  /** The person sends pictures, which begins a turn. */
  const say = async (...blobs: string[]) => {
    const parts = blobs.map((blob) => ({ type: "image", mime: "image/png", blob }) as const);
    // Moves the clock on first, so that this message is later than everything done in the turn
    // before it.
    clock.pass(1000);
    await services.sessions.appendMessage({
      ...newMessage(sessionId, { role: "user", parts }),
      createdAt: clock.now(),
    });
  };
  return { ...trial, images, sessionId, generate, say };
}

test("a hosted service that is busy is asked three times, a server at home once", async () => {
  let asked = 0;
  const job = async function* (): AsyncGenerator<ImageEvent> {
    asked += 1;
    if (asked === 3) yield picture();
    else yield busy;
  };
  const hosted = await studio({ job });
  expect(await hosted.generate()).toMatch(/^Generated an image with paint \(64×32, /);
  // Attempts 1 and 2 are busy and attempt 3 brings the picture, so there are two pauses: 2 s, then
  // 6 s.
  expect(hosted.clock.waits).toEqual([2000, 6000]);
  // From 3 the counter goes on to 4, 5 and 6, so all three attempts are busy and the error itself
  // becomes the answer.
  asked = 3;
  expect(await hosted.generate()).toBe("Too busy.");
  expect(asked).toBe(6);
  asked = 0;
  const home = await studio({ job, baseUrl: "http://192.168.1.7" });
  expect([await home.generate(), asked]).toEqual(["Too busy.", 1]);
});

// The second row ends in an error after a picture, so it is a success with a closing line. The
// other two bring no picture, and their whole answer is the reason.
test.each<[string, ImageEvent[], answer: RegExp]>([
  ["refuses", [refused], /^Studio refused this: No\. That is final: .* past it\.$/],
  [
    "fails after a picture",
    [picture(), busy],
    /\. They're on .*\nOnly these came back: Too busy\.$/,
  ],
  ["makes nothing", [], /^Studio made no image\.$/],
])("the model is told when a service %s", async (_, events, answer) => {
  const { generate, clock } = await studio({
    job: async function* () {
      yield* events;
    },
  });
  expect(await generate()).toMatch(answer);
  // No row leads to a pause, not even the one with the retryable error: the picture that came
  // before it is kept instead of asking again.
  expect(clock.waits).toEqual([]);
});

test("the person's stop ends a pause between attempts, and is no answer", async () => {
  const { generate, stop, clock } = await studio({
    job: async function* () {
      yield busy;
    },
  });
  const { sleep } = clock;
  // Aborts just as the pause begins and then sleeps as usual, so the stop lands between two
  // attempts.
  clock.sleep = async (ms) => {
    stop.abort(new Error("Enough"));
    await sleep(ms);
  };
  await expect(generate()).rejects.toThrow("Enough");
});

test("the pictures of a turn are counted, those under way too, and those that failed not", async () => {
  let made = 4;
  const { generate, say } = await studio({
    generation: { maxImagesPerTurn: 6 },
    job: async function* (): AsyncGenerator<ImageEvent> {
      // Lets the event loop turn before the first picture, so that two calls started together
      // overlap.
      await new Promise(setImmediate);
      for (let at = 0; at < made; at += 1) yield picture(at);
    },
  });
  await say();
  // Whichever call reserves first takes 4 of the 6 places, and the other finds 2 left where it
  // wants 4. Sorting makes the order of the answers certain, as "Generated" comes before "That's".
  const both = (await Promise.all([generate({ count: 4 }), generate({ count: 4 })])).sort();
  expect(both[0]).toMatch(/^Generated 4 images/);
  expect(both[1]).toBe(
    "That's the limit of 6 images in one turn. Stop here and tell the person; they can ask for more in their next message.",
  );
  // With 4 used, 2 more just fit. Only 1 comes back, so the other place is given up and 5 are
  // used; the next call for 2 would make 7 and is refused.
  made = 1;
  expect(await generate({ count: 2 })).toMatch(/^Generated an image/);
  expect(await generate({ count: 2 })).toMatch(/^That's the limit/);
  await say();
  expect(await generate({ count: 4 })).toMatch(/^Generated/);
});

test("pictures that can't be kept are paid for all the same", async () => {
  const { generate, services } = await studio({
    job: async function* () {
      yield { type: "usage", costUsd: 0.5 };
      // These bytes pass through the job and fail only when they are stored, which is after the
      // usage row was written.
      yield { type: "image", bytes: new Uint8Array(Buffer.from("<html>")) };
    },
  });
  await expect(generate()).rejects.toThrow("What came back isn't an image Velmora can show.");
  expect(services.database.get("SELECT images, cost_usd FROM usage_events")).toEqual({
    images: 1,
    cost_usd: 0.5,
  });
});

test("people have a number of pictures and an amount of money a day", async () => {
  const generation = { maxImagesPerUserPerDay: 10, maxSpendPerUserPerDayUsd: 2.5 };
  const { generate, services, session, userId, clock } = await studio({ generation });
  const use = (images: number, costUsd: number) => {
    services.recordMediaUsage.images({
      ...{ providerId: "p", modelId: "m", sessionId: "s", userId, mode: "chat" },
      ...{ images, costUsd, costEstimated: false, durationMs: 1 },
    });
    // Puts the usage at the trial clock's time, so that it falls within the day that the limits
    // look at. There is no WHERE, so every row in the table moves.
    services.database.run("UPDATE usage_events SET ts = ?", clock.now());
  };
  use(9, 1);
  const { id: other } = await session();
  // With 9 of 10 used, one more fits. Both calls belong to one user in two sessions, so the loser
  // would be the 11th: the day is counted by user, not by session, and includes calls under way.
  const two = await Promise.all([generate(), generate({}, other)]);
  expect(two.toSorted()[1]).toBe(
    "This account has reached its limit of 10 images a day. Tell the person; an admin can change it.",
  );
  services.database.exec("DELETE FROM usage_events");
  // Only 1 picture of 10 this time, but the whole $2.5 is spent, so the limit on money answers.
  use(1, 2.5);
  expect(await generate()).toContain("its limit of $2.5 of images a day.");
  // The usage above belongs to userId, so a session without a user can still generate.
  const { id: nobodys } = await session({ userId: null });
  expect(await generate({}, nobodys)).toMatch(/^Generated/);
});

test("pictures to work from are those of the conversation", async () => {
  const requests: ImageRequest[] = [];
  const models = { draw: {}, "Edit-1": { edit: true, mask: true, maxReferences: 2 } };
  const { generate, say, services, images, sessionId } = await studio({
    models,
    job: async function* (request) {
      requests.push(request);
      yield picture();
    },
  });
  const stored = async (bytes: Buffer) => (await services.blobs.put(bytes, "image/png")).sha256;
  const photo = await stored(madePng(3000, 1500));
  // Stored as image/png though it is plain text, to show that the bytes decide and not the type
  // they were stored with.
  const text = await stored(Buffer.from("text"));
  await say(photo, text);
  const [photoId, textId] = [imageId(photo), imageId(text)];
  const edit = (ids: string[], more = {}) =>
    generate({ model: "edit-1", reference_images: ids, ...more });
  // Three ids for a model that takes 2: the call goes through with the first two and a note. The
  // match below also fixes the length, so exactly two references are sent.
  expect(await edit([photoId, photoId, photoId])).toContain("This model takes 2 input images.");
  expect(requests[0]?.references).toMatchObject([{ name: `input-${photoId}.png` }, {}]);
  expect(await edit(["/etc/passwd"])).toBe(
    '"/etc/passwd" isn\'t an image id. To use an image file, open it with Read first, then pass the id you get.',
  );
  // The list names what the person sent; the picture that the first edit made is not in it.
  expect(await edit(["img_00000000"])).toBe(
    `There's no image img_00000000 in this conversation. Images here: ${photoId}, ${textId}.`,
  );
  expect(await edit([textId])).toBe(`${textId} isn't an image.`);
  expect(await edit([photoId], { mask: photoId })).toBe(
    `The mask ${photoId} is a picture, not a mask: a mask is only black and white.`,
  );
  expect(await edit([], { mask: photoId })).toMatch(/^A mask belongs to an image: /);
  const plain = { model: "draw", reference_images: [photoId], mask: photoId };
  expect(await generate(plain)).toMatch(
    /^Studio's draw can't change just one area\. These can: p\/Edit-1 \(Edit-1\)\. /,
  );
  expect(await generate({ model: "gone" })).toBe(
    `There's no image model "gone". You can use: p/draw, p/Edit-1.`,
  );

  const facts = { userId: null, mode: "chat", temporary: false } as const;
  // The session's imageModel moves p/Edit-1 ahead of p/draw.
  expect(await images.modelList({ ...facts, imageModel: "p/Edit-1" })).toBe(
    "- p/Edit-1 (Edit-1): prompt in plain sentences, can change images\n- p/draw (draw): prompt in plain sentences",
  );
  // An ordinary picture in the mask's place. Here the sentence is thrown, where generate would
  // return it as text.
  const mask = await stored(madePng(4, 4));
  const area = { image: { blob: photo, mime: "" }, mask: { blob: mask, mime: "" } };
  await expect(images.areaNote(sessionId, area)).rejects.toThrow("is a picture, not a mask");
});

test("without models nothing is offered", async () => {
  const { images, generate, sessionId } = await studio({ generation: { enabled: false } });
  const facts = { userId: null, mode: "chat", temporary: false } as const;
  // Switching generation off empties the list of models, so each entry point meets the same empty
  // list and answers in its own way.
  expect([await images.available(facts), await images.modelList(facts)]).toEqual([false, ""]);
  expect(await generate()).toBe(
    "No image model is available. An admin adds one in Settings › Media.",
  );
  const area = { image: { blob: "a", mime: "" }, mask: { blob: "b", mime: "" } };
  await expect(images.areaNote(sessionId, area)).rejects.toThrow("Settings › Image providers.");
});
