/*
 * Runs followJob against a made-up client and socket, with a clock that moves only when the queue
 * is looked at or a message arrives. The helper collects the events and the final outcome, so a
 * test states what the server says and checks what comes out. The cases cover following by queue,
 * by socket messages, by history, and the binary previews.
 */
import { expect, test } from "vitest";
import { madeInstance } from "../made-media.ts";
import type { ImageEvent } from "../media-adapter.ts";
import type { ComfyQueue } from "./comfy-client.ts";
import type { ComfyPlan } from "./comfy-graph.ts";
import { followJob, type JobOutcome, TIMING } from "./follow-job.ts";

/**
 * Node 9 is the output and three samplers share the progress, so each of them counts for a third.
 */
const PLAN: ComfyPlan = { graph: {}, output: "9", samplers: ["3", "4", "5"] };
const IDLE: ComfyQueue = { running: [], pending: [] };
const RUNS: ComfyQueue = { running: ["job"], pending: [] };
const NEXT: ComfyQueue = { running: [], pending: ["job"] };

type Message = readonly [type: string, data: object];

interface Followed {
  /** What the queue holds at each look, or how the look fails. */
  readonly looks?: readonly (ComfyQueue | Error)[];
  readonly history?: Readonly<Record<string, unknown>>;
  /** What comes over the socket; without any, there is none. */
  readonly messages?: readonly (Message | string | Uint8Array)[];
}

/** Half a minute passes between two looks, and a second with each message. */
async function follow({ looks = [], history, messages }: Followed) {
  let now = 0;
  const left = [...looks];
  const client = {
    queue: async () => {
      now += 30_000;
      // Once the listed looks are used up the queue is empty, which means that the job has left
      // it.
      const look = left.shift() ?? IDLE;
      if (look instanceof Error) throw look;
      return look;
    },
    history: async () => history,
  };
  // An empty list is still truthy: it makes a socket that ends at once, unlike undefined, which
  // makes none.
  const socket = messages && {
    send: () => {},
    close: () => {},
    async *[Symbol.asyncIterator]() {
      for (const message of messages) {
        now += 1_000;
        if (typeof message === "string" || message instanceof Uint8Array) yield message;
        else yield JSON.stringify({ type: message[0], data: message[1] });
      }
    },
  };
  const job = followJob({
    ...{ client, socket, promptId: "job", plan: PLAN, now: () => now },
    instance: madeInstance("comfyui", "http://comfy.example"),
    timing: { ...TIMING, pollMs: 0 },
    signal: new AbortController().signal,
  });
  const events: ImageEvent[] = [];
  // A `for await` loop would throw away the generator's return value, and that is the outcome.
  for (;;) {
    const { done, value } = await job.next();
    if (done) return { events, outcome: value satisfies JobOutcome };
    events.push(value);
  }
}

const wrote = (...names: string[]) => ({ images: names.map((filename) => ({ filename })) });
const OFFLINE = new TypeError("fetch failed");

test("without a socket, the queue tells how a job gets on", async () => {
  // One job running and one pending before ours make `ahead: 2`. The failed look adds no event,
  // and `draft.png` is passed over because node 9 has a file of its own.
  const busy = { running: ["a"], pending: ["b", "job"] };
  const history = { outputs: { 3: wrote("draft.png"), 9: wrote("art.png") } };
  expect(await follow({ looks: [busy, OFFLINE, RUNS], history })).toMatchObject({
    events: [{ type: "queued", ahead: 2 }, { type: "progress" }],
    outcome: { images: [{ filename: "art.png", subfolder: "", type: "output" }] },
  });
});

test("a job that the server doesn't begin, forgets or can't tell of comes to an end", async () => {
  // Seven looks, but six events: the look that ends the wait brings the outcome. Its `stillQueued`
  // is what makes the adapter take the job off the server.
  const stalled = await follow({ looks: [NEXT, NEXT, RUNS, NEXT, NEXT, NEXT, NEXT] });
  expect(stalled.events).toHaveLength(6);
  expect(stalled.outcome).toMatchObject({ stillQueued: true, error: { retryable: false } });

  const message = "Painter dropped this job from its queue, or restarted.";
  expect((await follow({})).outcome).toMatchObject({ error: { message, retryable: true } });

  // Five failed looks in a row end the job with the error of the look itself. Four are put up
  // with, which the last line shows by not throwing.
  const lost = follow({ looks: [RUNS, ...Array(5).fill(OFFLINE)] });
  await expect(lost).rejects.toThrow("fetch failed");
  await follow({ looks: [RUNS, ...Array(4).fill(OFFLINE)] });
});

test("messages tell of the steps of this job alone", async () => {
  const progress = (data: object): Message => ["progress", { node: "4", max: 30, ...data }];
  // Messages without a `prompt_id` count as this job's, while one that names another job is
  // skipped. `executing` with a null node ends the job.
  const { events, outcome } = await follow({
    messages: [
      "no JSON",
      ["progress", { value: 1, max: 2, prompt_id: "another" }],
      ["executing", {}],
      progress({ value: 6 }),
      ["status", {}],
      progress({ value: 10 }),
      ["executed", { node: "3", output: wrote("draft.png") }],
      ["executing", { node: null }],
    ],
  });
  // Node 4 is the second of three samplers, so one third is done: (1 + 6 / 30) / 3 = 0.4. Two
  // messages, thus two seconds, lie between steps 6 and 10. That is half a second a step, and 10
  // seconds for the 20 that are left.
  expect(events).toEqual([
    { type: "progress", step: 6, steps: 30, fraction: (1 + 6 / 30) / 3 },
    { type: "progress", step: 10, steps: 30, fraction: (1 + 10 / 30) / 3, etaMs: 10_000 },
  ]);
  // Node 9 wrote nothing here, so the file of node 3 is taken.
  expect(outcome).toMatchObject({ images: [{ filename: "draft.png" }] });
});

test("a socket that ends leaves the job to the queue, and its outputs to the history", async () => {
  // The keys stand in another order than the result: images come first, then gifs, then audio.
  const history = {
    outputs: { 9: { gifs: [{ filename: "b" }], audio: [{ filename: "c" }], ...wrote("a") } },
  };
  const images = [{ filename: "a" }, { filename: "b" }, { filename: "c" }];
  const cached = { messages: [["execution_success", {}]] as const, history };
  expect((await follow(cached)).outcome).toMatchObject({ images });
  expect(await follow({ messages: [], looks: [RUNS], history })).toMatchObject({
    events: [{ type: "progress" }],
    outcome: { images },
  });
  // The stray 0 checks that entries which aren't pairs are passed over while looking for the
  // interruption.
  const messages = [["execution_start", {}], 0, ["execution_interrupted", {}]];
  expect((await follow({ history: { status: { messages } } })).outcome).toMatchObject({
    error: { message: "This job was stopped on Painter itself." },
  });
});

test("previews come in two forms, of which one names its job", async () => {
  const jpeg = Buffer.from([0xff, 0xd8, 0xff, 0xe0]);
  // Two big-endian 32-bit numbers, then the payload. In the form that names its job, the second
  // number is the length of the JSON before the picture.
  const frame = (type: number, detail: number, ...rest: Buffer[]) => {
    const header = Buffer.alloc(8);
    header.writeUInt32BE(type, 0);
    header.writeUInt32BE(detail, 4);
    return Buffer.concat([header, ...rest]);
  };
  // Without an argument the JSON is `{}`, since stringify drops undefined, so this frame names no
  // job and is accepted.
  const named = (promptId?: string) => {
    const metadata = Buffer.from(JSON.stringify({ prompt_id: promptId }));
    return frame(4, metadata.length, metadata, jpeg);
  };
  const { events } = await follow({
    messages: [
      ...[frame(1, 1, jpeg), named("job"), named()],
      ...[named("another"), frame(1, 9, jpeg), frame(2, 1, jpeg), frame(1, 1), frame(4, 99, jpeg)],
    ],
  });
  const preview = { type: "preview", mime: "image/jpeg", data: jpeg.toString("base64") };
  // Only the first three frames count. The others belong to another job, carry a different number
  // in the header, hold no picture, or claim 99 bytes of JSON that aren't there.
  expect(events).toEqual([preview, preview, preview]);
});
