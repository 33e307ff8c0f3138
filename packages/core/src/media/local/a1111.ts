/*
 * Makes the adapter that lists models, checks health, generates pictures and, where the flavor
 * allows, frees memory. A job first passes guardImages, then on flavors with interrupt a look at
 * what is already running, then a reload if the checkpoint may be gone, and only then the request
 * itself. While that request is pending, its progress is polled beside it. Afterwards its answer
 * becomes image events and a finish, or a failure. The one state kept between jobs is whether the
 * checkpoint may be unloaded.
 */
import { randomUUID } from "node:crypto";
import type { MessageError } from "@velmora/protocol/messages";
import { arr, isRecord, num, parseJson, rec, str, strings } from "../../loose-values.ts";
import { bearer, jsonHeaders, probe } from "../../providers/http/provider-request.ts";
import type { HealthResult } from "../../providers/model-adapter.ts";
import { classifyError, extractErrorMessage } from "../../providers/provider-errors.ts";
import { checkpointLabel } from "../catalog/checkpoint-family.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import { failure } from "../requests/service-answers.ts";
import { type A1111Body, drawThingsBody, webuiBody } from "./a1111-body.ts";
import { flavorOf } from "./a1111-flavors.ts";
import { a1111Models } from "./a1111-models.ts";
import { watchProgress } from "./a1111-progress.ts";
import { withoutPrefix } from "./preview-event.ts";
import { stopOnAbort } from "./stop-on-abort.ts";

const POLL_MS = 1000;

interface A1111Options {
  readonly pollMs?: number;
}

/**
 * It resolves for error statuses too and rejects only when no answer comes, so callers have to
 * check the response.
 */
type Call = (
  route: string,
  init?: Pick<RequestInit, "body" | "method" | "signal">,
) => Promise<Response>;

/** The servers with the API of AUTOMATIC1111: many copy it, each a little differently. */
export function createA1111(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { pollMs = POLL_MS }: A1111Options = {},
): ImageAdapter {
  const flavor = flavorOf(instance);
  const headers = jsonHeaders(instance, bearer(instance));
  const root = `${instance.baseUrl}/sdapi/v1/`;
  // An init can't hold headers by its type, so spreading it last never drops the authorization.
  const call: Call = (route, init) => deps.fetch(root + route, { headers, ...init });
  // It may also have been unloaded before this began, and loading what is loaded costs nothing.
  let mayBeUnloaded = flavor.reload === true;
  const load = async (signal: AbortSignal) => {
    if (!mayBeUnloaded) return;
    // The flag is cleared only after an answer. A call that is aborted or can't get through leaves
    // it set, and the next job tries again.
    const response = await call("reload-checkpoint", { method: "POST", signal });
    // Nobody reads this body, so it is cancelled to release the connection.
    await response.body?.cancel();
    mayBeUnloaded = false;
  };
  return {
    type: "a1111",
    listModels: (signal) =>
      a1111Models(instance, async (route) => {
        // A failed read becomes undefined instead of rejecting, so one missing list doesn't sink
        // the others that are read with it.
        const response = await call(route, { signal }).catch(() => undefined);
        return response?.ok ? parseJson(await response.text().catch(() => "")) : undefined;
      }),
    health: (signal) => {
      const url = root + (flavor.strict ? "options" : "sd-models");
      return probe(deps, instance, url, headers, signal, (response, latencyMs) =>
        healthIn(instance, response, latencyMs),
      );
    },
    generate: (request) =>
      guardImages(request, instance, () => {
        // Nothing in here runs until the events are consumed. That lets interruptible look for
        // other jobs before the load and the job start.
        const events = async function* () {
          await load(request.signal);
          yield* generate(instance, call, request, pollMs);
        };
        return flavor.interrupt ? interruptible(call, request.signal, events) : events();
      }),
    ...(flavor.free && {
      free: async (signal) => {
        // This is set before the call, so that the next job loads the checkpoint even if the
        // unloading took effect but its answer got lost. Flavors without reload stay at false.
        mayBeUnloaded = flavor.reload === true;
        const response = await call("unload-checkpoint", { method: "POST", signal });
        await response.body?.cancel();
      },
    }),
  };
}

const apiOff = (instance: ImageInstance) =>
  `${instance.name}'s API isn't on. ${flavorOf(instance).apiOff}`;

/** Undefined leaves the judgement to the status. */
async function healthIn(
  instance: ImageInstance,
  response: Response,
  latencyMs: number,
): Promise<HealthResult | undefined> {
  const { checkpoints, strict } = flavorOf(instance);
  if (response.status === 404) {
    return { ok: false, latencyMs, warnings: [], error: apiOff(instance) };
  }
  // Only flavors that can't choose a checkpoint need a look into the list: for them an empty one
  // means that there is nothing to paint with. A strict server was asked for its options, which
  // are no list of models.
  if (!response.ok || checkpoints || strict) return undefined;
  const models = arr(parseJson(await response.text()));
  const warnings = models.length > 0 ? [] : [`${instance.name} has no image model loaded.`];
  return { ok: true, latencyMs, warnings };
}

/** `interrupt` ends whatever runs, which may be the job of somebody else. */
async function* interruptible(
  call: Call,
  signal: AbortSignal,
  generate: () => AsyncIterable<ImageEvent>,
): AsyncGenerator<ImageEvent, void, undefined> {
  // This has to come before generate starts, or our own job could be taken for somebody else's and
  // never be stopped.
  const others = await runningJob(call, signal);
  // The calls use limit and not signal, since a signal that has fired would cancel them at once.
  // The job is looked up again at that moment: if nothing runs, or the job from before is still
  // the running one, no interrupt is sent.
  yield* stopOnAbort(generate(), signal, (limit) => [
    runningJob(call, limit).then((job) =>
      job === null || job === others
        ? undefined
        : call("interrupt", { method: "POST", signal: limit }),
    ),
  ]);
}

/** The server knows its job by when it began; null while it does nothing. */
async function runningJob(call: Call, signal: AbortSignal): Promise<string | null> {
  const response = await call("progress?skip_current_image=true", { signal }).catch(
    () => undefined,
  );
  // A failed request or unreadable answer ends up as an empty state, and so counts as idle.
  const state = rec(rec(parseJson((await response?.text().catch(() => "")) ?? "")).state);
  // A running job without a timestamp gives "" and not null, which keeps it apart from an idle
  // server.
  return num(state.job_count) ? (str(state.job_timestamp) ?? "") : null;
}

async function* generate(
  instance: ImageInstance,
  call: Call,
  request: ImageRequest,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { signal } = request;
  const flavor = flavorOf(instance);
  const key = flavor.genkey ? `velmora-${randomUUID()}` : undefined;
  const body = flavor.strict ? drawThingsBody(request) : webuiBody(request, flavor, key);
  const route = request.references.length > 0 ? "img2img" : "txt2img";

  const settled = new AbortController();
  // The request isn't awaited yet, because the server answers only when the pictures are done and
  // progress is to be polled until then.
  const answer = call(route, { method: "POST", body: JSON.stringify(body), signal });
  const settle = () => settled.abort();
  // Settling either way ends the polling. Handling the rejection here also keeps it from being
  // reported as unhandled in the meantime; the await further down still throws it.
  answer.then(settle, settle);
  if (flavor.progress) {
    // Polling stops when the user aborts or when the job has its answer, whichever comes first.
    const watched = AbortSignal.any([signal, settled.signal]);
    const query = `progress?skip_current_image=false${key ? `&genkey=${key}` : ""}`;
    yield* watchProgress(() => call(query, { signal: watched }), watched, pollMs);
  } else {
    yield { type: "progress" };
  }

  // Polling may have ended early, for instance because the server has no progress route, so this
  // can still be a long wait.
  const response = await answer;
  if (response.ok) yield* results(instance, request, body, rec(await response.json()));
  else yield failure(jobError(instance, response, await response.text()));
}

function jobError(
  instance: ImageInstance,
  { status, statusText }: Response,
  body: string,
): MessageError {
  const { errors, detail } = rec(parseJson(body));
  // An empty errors or detail has to fall through to the next source, hence || throughout.
  const told = str(errors) || str(detail) || extractErrorMessage(body);
  // A 404 with no reason, or just "Not Found", means that the route is missing. "No such sampler"
  // comes from a working API and goes on to classifyError.
  if (status === 404 && /^(?:not found)?$/i.test(told)) {
    return { code: "provider_error", message: apiOff(instance), retryable: false };
  }
  return classifyError(instance, status, "", told || statusText);
}

function* results(
  instance: ImageInstance,
  { model, count }: ImageRequest,
  body: A1111Body,
  answer: Readonly<Record<string, unknown>>,
): Generator<ImageEvent, void, undefined> {
  const info = infoOf(answer.info);
  const label = checkpointLabel(model);
  const used = str(info.sd_model_name);
  // For the label mymodel, both "mymodel" and "folder_mymodel" count as the same model. A server
  // that names none isn't doubted.
  const isOther = used && used !== label && !used.endsWith(`_${label}`);
  // Other flavors are never sent a checkpoint, so a different name there proves nothing.
  if (flavorOf(instance).checkpoints && isOther) {
    yield failure({
      code: "model_not_found",
      message: `${instance.name} doesn't have ${label} any more, and used ${used} instead. Refresh it in Settings.`,
      retryable: false,
    });
    return;
  }
  // Some servers add a picture that shows all of them.
  const images = strings(answer.images).slice(0, count);
  const seeds = arr(info.all_seeds).map(num);
  const first = num(info.seed);
  for (const [at, image] of images.entries()) {
    // The picture's own seed comes first, then the first seed plus its position: 7 gives 7 and 8.
    // Failing both, the seed that was sent is used, and if that was -1 the event has no seed.
    const seed = seeds[at] ?? (first === undefined ? body.seed : first + at);
    yield {
      type: "image",
      bytes: bytesOfBase64(withoutPrefix(image)),
      ...(seed >= 0 && { seed }),
    };
  }
  if (images.length > 0) {
    yield { type: "finish", reason: "done" };
  } else {
    const message = `${instance.name} made no image.`;
    yield failure({ code: "provider_error", message, retryable: false });
  }
}

/** Most servers write it as a text of its own. */
const infoOf = (info: unknown) => rec(isRecord(info) ? info : parseJson(str(info) ?? ""));
