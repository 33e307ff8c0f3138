/*
 * Drives the Stability adapter against a played Stable Audio service, from the request to the last
 * event. A model that answers at once is checked by its form, and the newest one by the events of
 * a job that is polled for. The answers given to studio are used up in order, one for each
 * request, and after them the service does its work normally.
 */
import { StableAudio } from "@velmora/testkit/media-server/stable-audio";
import { expect, test } from "vitest";
import { createStability } from "../hosted/stability.ts";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import type { AudioJob, ImageRequest } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";

type Answers = ConstructorParameters<typeof StableAudio>[0];

async function studio(answers: Answers = []) {
  const server = await trialMediaServer(new StableAudio(answers));
  const more = { preset: "stability-audio", apiKey: "right-key", models: ["stable-audio-x"] };
  const instance = madeInstance("stability", server.url, more);
  // Polls after 1 ms, since the usual pause of two seconds would make the tests of jobs slow.
  const adapter = createStability(instance, { fetch }, { soundPollMs: 1 });
  const make = (model: string, audio: AudioJob, request: Partial<ImageRequest> = {}) =>
    allOf(adapter.generate(madeRequest({ model, audio, ...request })));
  return { adapter, server, make };
}

const effect: AudioJob = { kind: "sound", seconds: 12.5 };

// The line that marks an effect is added only where the prompt has none. The second prompt has it
// in other letters and without a space, and goes out unchanged.
test.each([
  ["door slam", "door slam\nTrackType: SFX"],
  ["door slam trackType:sfx", "door slam trackType:sfx"],
])("a sound effect of %j is made at once", async (prompt, sent) => {
  const { make, server } = await studio();
  const events = await make("stable-audio-x", effect, { prompt, seed: 7 });
  expect(events.map(({ type }) => type)).toEqual(["audio", "finish"]);
  expect(Object.fromEntries(server.log[0]?.form ?? [])).toEqual({
    ...{ prompt: sent, model: "stable-audio-x", duration: "13", seed: "7", output_format: "mp3" },
  });
});

/**
 * The same status has two meanings: with an id it takes a job, and when polled it says that the
 * job is still running.
 */
const running = { status: 202, json: {} };
const taken = { status: 202, json: { id: "job 1" } };
const broken = { status: 502, json: {} };

// The first answer gives "queued" and each running one "progress". The broken one between them
// yields no event, and the job goes on. With the answers used up, the next poll gets the sound.
test("the newest model takes jobs", async () => {
  const { make } = await studio([taken, running, broken, running]);
  const events = await make("stable-audio-3", { kind: "music" });
  expect(events).toMatchObject([
    { type: "queued", ahead: 0 },
    { type: "progress" },
    { type: "progress" },
    { type: "audio" },
    { type: "finish", reason: "done" },
  ]);
});

// In the first row five failures are still borne, and the running answer after them doesn't set
// the count back, so the next failure is the sixth and ends the job. The last row answers the
// first request with 202 but no id, so there is nothing to poll for.
test.each<readonly [Answers, object]>([
  [
    [taken, ...Array(5).fill(broken), running, broken],
    { retryable: true, message: expect.stringMatching(/stopped answering while the sound/) },
  ],
  [[taken, { status: 403, json: { errors: ["No."] } }], { message: "Painter refused this: No." }],
  [[taken, { status: 429, json: {} }], { code: "provider_busy" }],
  [[running], { message: expect.stringMatching(/without saying which it was$/) }],
])("a job that ends badly: %j", async (answers, error) => {
  const { make } = await studio(answers);
  expect((await make("stable-audio-3", { kind: "music" })).at(-1)).toMatchObject({ error });
});

// The known models come before the one typed in, which has no name of its own and shows its id.
test("its models are as long as they can be", async () => {
  const { adapter } = await studio();
  const models = await adapter.listModels();
  expect(models).toMatchObject([
    { displayName: "Stable Audio 3", capabilities: { audio: { durations: { max: 380 } } } },
    { displayName: "Stable Audio 2.5", source: "catalog" },
    { displayName: "stable-audio-x", source: "default", capabilities: { seed: true } },
  ]);
});
