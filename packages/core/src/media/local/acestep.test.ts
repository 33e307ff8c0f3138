/*
 * Runs the music adapter against a scripted test server, from handing in a job through polling it
 * to the finished file. The looks are the server's successive answers to polls, and the tests
 * check the events as well as the logged requests.
 */
import { AceStep, type AceStepOptions, done } from "@velmora/testkit/media-server/ace-step";
import { expect, test } from "vitest";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import type { ImageInstance, ImageRequest } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { createAceStep } from "./acestep.ts";

/**
 * The later arguments win: more can replace the instance's settings, and a request can replace the
 * model and audio.
 */
async function studio(options: AceStepOptions = {}, more: Partial<ImageInstance> = {}) {
  const server = await trialMediaServer(new AceStep(options));
  const instance = madeInstance("acestep", server.url, { apiKey: "right-key", ...more });
  const adapter = createAceStep(instance, { fetch }, { pollMs: 1 });
  const make = (request: Partial<ImageRequest> = {}) =>
    allOf(
      adapter.generate(
        madeRequest({ model: "ace-step-1.5", audio: { kind: "music" }, ...request }),
      ),
    );
  return { adapter, server, make };
}

/**
 * Another task with status 2 comes first in each answer. An adapter that took the first entry
 * instead of its own would report a failure.
 */
const look = (task: object) => ({ data: [{ task_id: "other", status: 2 }, task] });

test("a song is followed until its file is there", async () => {
  // One look without an answer must not end the song, and a progress of 1.7 has to come out as 1.
  const looks = [
    look({ task_id: "t", status: 0 }),
    undefined,
    look({ status: 0, result: JSON.stringify([{ file: "", progress: 0.4 }]) }),
    look({ status: 0, progress: 1.7 }),
    done(),
  ];
  const { make, server } = await studio({ looks });
  // The 42.6 seconds are sent as 43, and instrumental wins over the lyrics.
  const audio = { kind: "music", seconds: 42.6, lyrics: "la", instrumental: true } as const;
  expect(await make({ audio, seed: 3, tuning: { steps: 9 } })).toMatchObject([
    { type: "queued", ahead: 0 },
    { type: "progress" },
    { type: "progress", fraction: 0.4 },
    { type: "progress", fraction: 1 },
    { type: "audio" },
    { type: "finish", reason: "done" },
  ]);
  // toEqual allows no further fields, so this also shows that the default model isn't named in the
  // request. A given seed has to switch the random one off.
  expect(server.log[0]?.json).toEqual({
    ...{ task_type: "text2music", prompt: "A lighthouse", lyrics: "[instrumental]", seed: 3 },
    use_random_seed: false,
    ...{ audio_duration: 43, inference_steps: 9 },
    ...{ audio_format: "mp3", batch_size: 1, thinking: false },
  });
  await make({ model: "turbo" });
  // Polls are logged as well, so the last entry with a task_type is the second job. Any model but
  // the default is sent by name.
  expect(server.log.findLast(({ json }) => json?.task_type)?.json).toMatchObject({
    ...{ model: "turbo", lyrics: "" },
  });
});

// The rows cover a job that is refused, one that fails, one that vanishes after it was seen, and a
// file at a foreign address, which must not receive the key.
test.each<readonly [AceStepOptions, string]>([
  [{ taken: { code: 500, error: "No GPU" } }, "Painter sent no image: No GPU"],
  [{ taken: {} }, "Painter sent no image: it took the job without saying which it was"],
  [{ looks: [look({ status: 2 })] }, "Painter sent no image: the job failed"],
  [
    { looks: [look({ status: 2, result: JSON.stringify([{ error: "Out of memory" }]) })] },
    "Painter sent no image: Out of memory",
  ],
  [
    { looks: [look({ status: 0 }), look({ status: 0, result: "[]" })] },
    "Painter sent no image: the server was restarted and lost the job",
  ],
  [{ looks: [{ code: 500, message: "Oh" }] }, "Painter sent no image: Oh"],
  [{ looks: [undefined] }, "Painter sent no image: it stopped answering while the music was made"],
  [
    { looks: [{ data: [{ status: 1, result: {} }] }] },
    "Painter sent no image: its answer had no file",
  ],
  [
    { looks: [done("https://elsewhere.test/song.mp3")] },
    "Painter pointed at an address Velmora won't send the key to.",
  ],
])("a song that fails with %j", async (options, message) => {
  const { make, server } = await studio(options);
  expect((await make()).at(-1)).toMatchObject({ reason: "error", error: { message } });
  // Only polls carry a task_id_list. At most six may be sent, so a song that gets no usable answer
  // has to be given up soon.
  expect(server.log.filter(({ json }) => json?.task_id_list).length).toBeLessThanOrEqual(6);
});

test("a server that names no models has one all the same", async () => {
  const list = async (models: unknown) => {
    const { adapter } = await studio({ models }, { models: ["mine"] });
    return (await adapter.listModels()).map(
      ({ displayName, source }) => `${displayName} ${source}`,
    );
  };
  // Without an answer, the built-in model and the one from the settings are listed, both as
  // defaults.
  expect(await list(undefined)).toEqual(["ACE-Step 1.5 default", "mine default"]);
  // Entries may be objects or plain strings. "mine" is in the settings too, but appears once, as
  // detected.
  expect(await list({ data: { models: [{ name: "turbo" }, "mine"] } })).toEqual([
    "turbo detected",
    "mine detected",
  ]);
});
