/*
 * Runs the Replicate adapter against a made service and checks both what it tells its caller and
 * what it sends. The first tests cover the lists of models for clips, sounds and pictures, with a
 * job for the first two. The later ones cover the version a job names and the events that come of
 * each kind of answer. The server's log shows how many requests were made, which the events alone
 * wouldn't tell.
 */
import {
  Replicate,
  type ReplicateModel,
  type ReplicateOptions,
} from "@velmora/testkit/media-server/replicate";
import { expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import { createReplicate } from "./replicate.ts";
import { trialJobs } from "./trial-jobs.ts";

/**
 * Its length goes by `seconds` instead of `duration`, and its description is longer than the 200
 * characters that are kept.
 */
const film = (name: string, ...collections: string[]): ReplicateModel => ({
  ...{ owner: "maker", name, collections, description: "x".repeat(300) },
  input: { prompt: {}, seconds: { type: "integer", minimum: 2, maximum: 8 }, image: {} },
});

test("models for clips are described by their records, of which not too many are read", async () => {
  const many = Array.from({ length: 30 }, (_, at) => film(`film-${at}`, "image-to-video"));
  // `both` is in two collections and must be listed once. `own` is in none, so only typing it in
  // gets it listed.
  const models = [film("both", "text-to-video", "image-to-video"), ...many, film("own")];
  const service = new Replicate({ models });
  // `maker/gone` is unknown to the service, so its record can't be read.
  const { adapter, server } = await trialJobs("replicate-video", createReplicate, service, {
    models: ["maker/own:v7", "maker/gone"],
  });
  const listed = await adapter.listModels();
  // Typed ids lead in their own order. `both` comes next because `text-to-video` is the first
  // category asked for.
  expect(listed.slice(0, 4).map((model) => [model.modelId, model.source])).toEqual([
    ["maker/own:v7", "default"],
    ["maker/gone", "default"],
    ["maker/both", "detected"],
    ["maker/film-0", "detected"],
  ]);
  // The collections hold 31 models, `both` and 30 films, of which 24 are kept; the two typed ones
  // don't count towards that limit.
  expect(listed).toHaveLength(2 + 24);
  expect(listed[0]).toMatchObject({
    description: "x".repeat(200),
    capabilities: { family: "replicate-video", video: { durations: { min: 2, max: 8, step: 1 } } },
  });
  // Without a record the empty schema applies, which stands for a single length of 5 seconds.
  expect(listed[1]?.capabilities.video?.durations).toEqual({ kind: "list", seconds: [5] });

  const request = madeRequest({ model: "maker/own:v7", video: { seconds: 3 } });
  // The address ends in `.png`, yet the event is a video: its type follows from what was
  // requested, not from the address.
  expect(await allOf(adapter.generate(request))).toEqual([
    { type: "loading" },
    { type: "video", url: "https://replicate.delivery/1.png" },
    { type: "finish", reason: "done" },
  ]);
  const [job] = server.log.filter(({ method }) => method === "POST");
  // The typed version is sent as it is, and the length goes under the model's own name for it.
  expect(job?.json).toEqual({
    version: "maker/own:v7",
    input: { prompt: "A lighthouse", seconds: 3 },
  });
  expect(job?.headers.get("prefer")).toBe("wait=60");
});

// The place comes from the first collection, but the kind from the last: `both` stands before
// `speech` and still makes music.
test("models for sounds keep their place in the first collection that names them", async () => {
  const sound = (name: string, ...collections: string[]) => ({
    ...{ owner: "maker", name, collections, input: { prompt: {}, lyrics: {} } },
  });
  // `song` comes first here and last in the list, which shows that the order is that of the
  // categories and not that of the service's models.
  const models = [
    sound("song", "ai-music-generation"),
    sound("both", "text-to-speech", "ai-music-generation"),
    sound("speech", "text-to-speech"),
  ];
  const service = new Replicate({ models, output: "https://replicate.delivery/1.mp3" });
  const { adapter } = await trialJobs("replicate-audio", createReplicate, service);
  const listed = await adapter.listModels();
  expect(listed.map(({ modelId, capabilities }) => [modelId, capabilities.audio?.kinds])).toEqual([
    ["maker/both", ["music"]],
    ["maker/speech", ["speech"]],
    ["maker/song", ["music"]],
  ]);
  const audio = { kind: "music", lyrics: "La" } as const;
  const events = await allOf(adapter.generate(madeRequest({ model: "maker/song", audio })));
  expect(events).toContainEqual({ type: "audio", url: "https://replicate.delivery/1.mp3" });
});

test("models for pictures are those typed in and those of a collection", async () => {
  const { adapter } = await trialJobs("replicate", createReplicate, new Replicate(), {
    models: ["own/flux"],
  });
  // The typed model isn't in the collection and is listed all the same. An array has to match in
  // length too, so no third model may turn up.
  expect(await adapter.listModels()).toMatchObject([
    { modelId: "own/flux", source: "default" },
    {
      modelId: "black-forest-labs/flux-schnell",
      source: "detected",
      capabilities: { maxCount: 4 },
    },
  ]);
  expect(await adapter.health()).toMatchObject({ ok: true });
});

test("a model by one of the service's users runs in its latest version", async () => {
  const ink: ReplicateModel = {
    ...{ owner: "ada", name: "ink", byCommunity: true },
    input: { prompt: {}, output_format: {} },
  };
  const service = new Replicate({ models: [ink] });
  const { adapter, server } = await trialJobs("replicate", createReplicate, service);
  // The second round shows that the version learnt in the first is used again.
  for (const _ of [1, 2]) {
    const events = await allOf(adapter.generate(madeRequest({ model: "ada/ink" })));
    expect(events.at(-1)).toEqual({ type: "finish", reason: "done" });
  }
  // Requests without a version, such as those that read the record, add nothing here.
  const versions = server.log.flatMap(({ json }) => json?.version ?? []);
  expect(versions).toEqual(["ada/ink:v1", "ada/ink:v1"]);
  // One reading of the record serves both jobs.
  expect(server.log.filter(({ url }) => url.pathname === "/v1/models/ada/ink")).toHaveLength(1);
});

const url = "https://replicate.delivery/1.png";
/**
 * The service's first answer is this one, in place of a prediction that runs its course.
 */
const answered = (json: object): ReplicateOptions => ({ answers: [{ json }] });

// Expected events are matched in part but counted exactly, so nothing may follow a finish. Outputs
// may be one address, or a list of records with a `url`; entries that are neither are dropped, and
// `[1, 2]` therefore counts as no image. A code such as E6716 makes a failure retryable, while
// `canceled` does not. An answer still `starting` and without an address yields its loading event
// first and then fails, as there is nothing to ask.
test.each<[ReplicateOptions, readonly object[]]>([
  [answered({ status: "succeeded", output: url }), [{ type: "image", url }, { reason: "done" }]],
  [
    answered({ status: "succeeded", output: [{ url }, { url }] }),
    [{ type: "image", url }, { type: "image", url }, { reason: "done" }],
  ],
  [
    answered({ status: "succeeded", output: [1, 2] }),
    [{ error: { message: "Painter sent no image." } }],
  ],
  [
    answered({ status: "failed", error: "Director: unexpected error (E6716)" }),
    [{ error: { message: "Painter: Director: unexpected error (E6716)", retryable: true } }],
  ],
  [
    answered({ status: "canceled" }),
    [{ error: { message: "Painter: canceled", retryable: false } }],
  ],
  [answered({ status: "failed", error: "The input was flagged" }), [{ reason: "refused" }]],
  [
    answered({ status: "starting" }),
    [
      { type: "loading" },
      { error: { message: "Painter sent no image: its answer had no address to follow" } },
    ],
  ],
])("what a prediction says: %j", async (options, events) => {
  const { adapter, server } = await trialJobs("replicate", createReplicate, new Replicate(options));
  const request = madeRequest({ model: "black-forest-labs/flux-schnell" });
  expect(await allOf(adapter.generate(request))).toMatchObject(events);
  // Even a failure marked retryable doesn't make the adapter start a second job by itself.
  expect(server.log.filter(({ method }) => method === "POST")).toHaveLength(1);
});
