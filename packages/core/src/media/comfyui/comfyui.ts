/*
 * Connects the image adapter interface to a ComfyUI server: it lists models, probes health, reads
 * workflows and runs jobs. One client and one node cache are shared by the adapter's calls. A job
 * is planned as a graph, gets its socket opened, is submitted and then followed until there is an
 * outcome. Only after that are the files fetched and yielded. Whatever way a job ends, cleanup
 * closes the socket and, where the job may still be waiting or running, asks the server to stop
 * it.
 */
import { randomUUID } from "node:crypto";
import { isRecord, parseJson, rec } from "../../loose-values.ts";
import { probe } from "../../providers/http/provider-request.ts";
import { unwell } from "../../providers/unwell.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { failure } from "../requests/service-answers.ts";
import { discoverAudioModels } from "./audio-models.ts";
import { ComfyClient, type ComfyFile } from "./comfy-client.ts";
import { failed, promptError } from "./comfy-errors.ts";
import { discoverModels } from "./discover-models.ts";
import { type ComfyTiming, followJob, TIMING } from "./follow-job.ts";
import { NodeInfoCache, readNodeInfo } from "./node-info-cache.ts";
import { type ComfyServer, planJob } from "./plan-job.ts";
import { readWorkflow } from "./read-workflow.ts";

/** Pictures, clips and sounds by the node graphs of a ComfyUI server. */
export function createComfyUi(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  timing: ComfyTiming = TIMING,
): ImageAdapter {
  const client = new ComfyClient(instance, deps);
  const nodes = new NodeInfoCache(client);
  const server = { instance, client, nodes };
  return {
    type: "comfyui",
    listModels: async (signal) => {
      // One fresh reading serves both discoveries, so pictures and sounds are listed from the same
      // state of the server.
      const info = await nodes.fresh(signal);
      return [...discoverModels(instance, info), ...discoverAudioModels(instance, info)];
    },
    health: (signal) =>
      probe(deps, instance, client.healthUrl, client.headers, signal, async (response, ms) => {
        if (!response.ok) return undefined;
        // A good status isn't enough, since any web server at this address could give one. The
        // JSON has to carry a `system` key.
        const isComfy = "system" in rec(parseJson(await response.text()));
        if (isComfy) return { ok: true, latencyMs: ms, warnings: [] };
        return { ...unwell(`${instance.baseUrl} answers, but it isn't ComfyUI.`), latencyMs: ms };
      }),
    generate: (request) => guardImages(request, instance, () => generate(server, timing, request)),
    free: (signal) => client.free(signal),
    parseWorkflow: async ({ text, saved, pngBase64 }, signal) => {
      // A saved workflow wins over text that is passed along. An empty `saved` counts as none.
      const content = saved ? await client.userWorkflow(saved, signal) : text;
      return readWorkflow({ text: content, pngBase64 }, (classes) =>
        readNodeInfo(client, classes, signal),
      );
    },
    savedWorkflows: (signal) => client.userWorkflows(signal),
  };
}

const STOP_MS = 10_000;

/**
 * Whole numbers from 0 up to below 2^53 - 1, so that a seed stays exact as a JavaScript number.
 */
const newSeed = () => Math.floor(Math.random() * Number.MAX_SAFE_INTEGER);

async function* generate(
  server: ComfyServer,
  timing: ComfyTiming,
  request: ImageRequest,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { instance, client, nodes } = server;
  // The default only steps in for undefined, so a seed of 0 is kept. The seed is fixed before
  // planning because the results report the same one.
  const { signal, seed = newSeed() } = request;
  const plan = await planJob(server, request, seed);
  const clientId = randomUUID();
  const promptId = randomUUID();
  // The server sends nothing again that it told before the socket was there.
  const socket = await client.openSocket(clientId, signal, timing.connectMs);
  let isAbandoned = false;
  try {
    const submission = await client.submit(plan.graph, clientId, promptId, signal);
    if (!submission.ok) {
      // The refused graph was planned from cached node facts that may no longer fit the server, so
      // the next job shouldn't build on them.
      nodes.forget();
      yield failure(promptError(instance, submission.body));
      return;
    }
    const job = { instance, client, promptId, plan, socket, timing, signal };
    // `yield*` hands on the progress events as they come and evaluates to the outcome that
    // followJob returns at its end.
    const outcome = yield* followJob(job);
    if (outcome.error) {
      isAbandoned = outcome.stillQueued === true;
      yield failure(outcome.error);
    } else if (outcome.images.length === 0) {
      yield failure(nothingMade(instance, submission.warnings));
    } else {
      yield* results(server, request, seed, outcome.images);
    }
  } finally {
    socket?.close();
    if (signal.aborted || isAbandoned) {
      // The request's own signal may already be aborted and would cancel this call too, hence a
      // separate one with its own time limit. The catch keeps a failed stop from replacing the
      // error that led here.
      await client.stop(promptId, AbortSignal.timeout(STOP_MS)).catch(() => {});
    }
  }
}

/** A job that is taken may still hold nodes that the server leaves out. */
const nothingMade = (instance: ImageInstance, warnings: unknown) =>
  isRecord(warnings) && Object.keys(warnings).length > 0
    ? promptError(instance, { node_errors: warnings })
    : failed(instance, `${instance.name} finished without an image.`);

const SOUND = /\.(?:flac|mp3|opus|ogg|wav|m4a)$/i;
const CLIP = /\.(?:mp4|webm)$/i;

async function* results(
  { instance, client }: ComfyServer,
  { video, audio, signal }: ImageRequest,
  seed: number,
  files: readonly ComfyFile[],
): AsyncGenerator<ImageEvent, void, undefined> {
  if (!audio && !video) {
    // Each file is fetched only when the consumer asks for the next event. All pictures of a job
    // carry the same seed.
    for (const file of files) yield { type: "image", bytes: await client.view(file, signal), seed };
    return;
  }
  const type = audio ? "audio" : "video";
  // Only the first file with a fitting ending is delivered. For a video request, `cover.png` and
  // `clip.webm` give the clip. Audio goes first if both kinds are asked for.
  const file = files.find(({ filename }) => (audio ? SOUND : CLIP).test(filename));
  if (file) {
    yield { type, bytes: await client.view(file, signal), seed };
    return;
  }
  const advice = audio
    ? "wrote no sound. In the workflow, end with SaveAudio, SaveAudioMP3, SaveAudioOpus or PreviewAudio."
    : "wrote no MP4 or WebM video. In the workflow, save with SaveVideo, SaveWEBM or VHS Video Combine as mp4 or webm.";
  yield failure(failed(instance, `${instance.name} finished, but its workflow ${advice}`));
}
