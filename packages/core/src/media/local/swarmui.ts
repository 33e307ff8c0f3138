/*
 * Makes the adapter that paints through a SwarmUI server. A job gets a fresh session and a body
 * for pictures or a clip, is followed over a socket if there is one, and is sent over HTTP if the
 * socket stays silent. The finished files are then fetched one after another and given out as
 * events, with a finish at the end. A job whose session is lost is tried once more from the start,
 * and an abort tells the server to stop.
 */
import { arr } from "../../loose-values.ts";
import type { HealthResult } from "../../providers/model-adapter.ts";
import { exceptionError, hostPort, isConnectionRefused } from "../../providers/provider-errors.ts";
import { unwell } from "../../providers/unwell.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import type { OpenSocket } from "../requests/media-socket.ts";
import { failure } from "../requests/service-answers.ts";
import { stopOnAbort } from "./stop-on-abort.ts";
import { finished, overSocket } from "./swarmui-job.ts";
import { swarmImageModel, swarmModels } from "./swarmui-models.ts";
import { payload, swarmVideoPayload } from "./swarmui-payload.ts";
import { SessionGone, SwarmServer } from "./swarmui-server.ts";

export function createSwarmUi(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  // One server object for all methods, so that listing models and freeing memory share a session.
  const server = new SwarmServer(instance, deps);
  // A socket can't carry the cookie with the key.
  const socket = instance.apiKey ? undefined : deps.socket;
  return {
    type: "swarmui",
    listModels: (signal) => swarmModels(server, signal),
    health: (signal) => health(server, signal),
    generate: (request) => guardImages(request, instance, () => generate(server, socket, request)),
    free: async (signal) => {
      await server.call("FreeBackendMemory", { system_ram: false, backend: "all" }, signal);
    },
  };
}

async function health(server: SwarmServer, signal?: AbortSignal): Promise<HealthResult> {
  const { instance } = server;
  const start = performance.now();
  try {
    // A new session rather than the shared one, because only a real request shows that the server
    // answers now.
    await server.newSession(signal);
    return { ok: true, latencyMs: Math.round(performance.now() - start), warnings: [] };
  } catch (cause) {
    // A check that the caller has stopped says nothing about the server, so it's thrown and not
    // told as ill health.
    signal?.throwIfAborted();
    if (isConnectionRefused(cause)) {
      return unwell(`Nothing is listening at ${hostPort(instance.baseUrl)}.`);
    }
    return unwell(exceptionError(cause, instance).message);
  }
}

type Events = AsyncGenerator<ImageEvent, void, undefined>;

async function* generate(
  server: SwarmServer,
  socket: OpenSocket | undefined,
  request: ImageRequest,
): Events {
  try {
    yield* attempt(server, socket, request);
  } catch (cause) {
    if (!(cause instanceof SessionGone)) throw cause;
    // The attempt starts with a new session and a new body. If that session is lost as well, the
    // error goes on to the caller.
    yield* attempt(server, socket, request);
  }
}

async function* attempt(
  server: SwarmServer,
  socket: OpenSocket | undefined,
  request: ImageRequest,
): Events {
  const { signal, video } = request;
  // A session for this job alone: the stop below interrupts all of its session, and must not reach
  // other jobs.
  const session = await server.newSession(signal);
  const body = video
    ? swarmVideoPayload(session, request, video, await startingModel(server, request))
    : payload(session, request);
  yield* stopOnAbort(made(server, socket, request, body), signal, (limit) => [
    server.send("InterruptAll", { session_id: session, other_sessions: false }, limit),
  ]);
}

/** The server begins each job with a picture, and takes a clip's own model for the rest. */
async function startingModel(server: SwarmServer, { model, video, signal }: ImageRequest) {
  return video?.firstFrame ? swarmImageModel(server, signal) : model;
}

async function* made(
  server: SwarmServer,
  socket: OpenSocket | undefined,
  request: ImageRequest,
  body: object,
): Events {
  const { signal, video } = request;
  // What overSocket returns, not what it yields, lands here. Undefined means that the job wasn't
  // heard. An empty list is kept by the ?? below, so a job that was heard but made nothing isn't
  // sent again.
  const told = socket && (yield* overSocket(server, socket, request, body));
  const files = told ?? (await overHttp(server, body, signal));
  // An abort that came during the job must not end as "made no image".
  signal.throwIfAborted();
  const [first] = files;
  if (!first) {
    const message = `${server.instance.name} made no image.`;
    yield failure({ code: "provider_error", message, retryable: false });
    return;
  }
  // A clip is one file, so further files of its job are ignored.
  for (const { path, seed } of video ? [first] : files) {
    const bytes = await server.file(path, signal);
    // Compared with undefined, because a seed of 0 is a real one.
    yield { type: video ? "video" : "image", bytes, ...(seed !== undefined && { seed }) };
  }
  yield { type: "finish", reason: "done" };
}

async function overHttp(server: SwarmServer, body: object, signal: AbortSignal) {
  const { images } = await server.post("GenerateText2Image", body, signal);
  // Entries without a file drop out, but the others keep their place in the answer as their index.
  return arr(images).flatMap((entry, at) => finished(entry, at) ?? []);
}
