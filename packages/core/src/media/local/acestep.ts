/*
 * Makes music through a server by starting a job with one POST and then asking for its state until
 * there is a file to download. `generate` takes the task id from the first answer and hands it to
 * `followed`, which polls and turns what it reads into events. Both read the server's answers
 * through `unwrap`, so that an error inside a good response is noticed. The small readers at the
 * end smooth out the forms in which a task and its result may come. Nothing is kept between
 * requests: the count of failures belongs to one job.
 */
import { arr, isRecord, num, parseJson, rec, str } from "../../loose-values.ts";
import { bearer, jsonHeaders, probe, requestJson } from "../../providers/http/provider-request.ts";
import { clamp } from "../durations.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { assertOwnHost } from "../requests/assert-own-host.ts";
import { guardImages } from "../requests/guard-images.ts";
import { failureOf, listedModel, noImage } from "../requests/service-answers.ts";
import { waitFor } from "../requests/wait-for.ts";
import { soundResult } from "../sound/sound-answers.ts";
import { soundModel } from "../sound/sound-model.ts";

const POLL_MS = 1500;
/**
 * Counted over the whole job, not in a row: a good answer doesn't set the count back, so the sixth
 * failed poll ends the job.
 */
const MAX_POLL_FAILURES = 5;

/** Stands for whichever model the server has loaded. */
const MODEL = "ace-step-1.5";

interface AceStepOptions {
  readonly pollMs?: number;
}

/** Songs from a server that people run themselves. */
export function createAceStep(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { pollMs = POLL_MS }: AceStepOptions = {},
): ImageAdapter {
  const headers = jsonHeaders(instance, bearer(instance));
  return {
    type: "acestep",
    listModels: async (signal) => {
      const url = `${instance.baseUrl}/v1/models`;
      // A failed request counts as an empty answer, so that `listed` still offers the default
      // model and those set on the instance.
      const answer = await requestJson(deps, instance, url, { headers, signal }).catch(() => ({}));
      return listed(instance, answer);
    },
    health: (signal) => probe(deps, instance, `${instance.baseUrl}/health`, headers, signal),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, pollMs)),
  };
}

const SONGS = soundModel(
  {
    kinds: ["music"],
    durations: { kind: "range", min: 10, max: 600, step: 1 },
    defaultSeconds: 60,
    lyrics: true,
    vocals: "optional",
  },
  { family: "ace-step", promptStyle: "tags", seed: true, tunable: true, defaults: { steps: 8 } },
);

function listed(instance: ImageInstance, answer: unknown): ListedMediaModel[] {
  const { content } = unwrap(answer);
  // Takes `{ models: [...] }` as well as a bare list, and entries that are names or records. An
  // entry with neither name nor id becomes an empty list, which flatMap drops.
  const reported = arr(rec(content).models ?? content).flatMap(
    (entry) => str(entry) || str(rec(entry).name) || str(rec(entry).id) || [],
  );
  // The Set keeps an id that is both reported and configured from being listed twice. With nothing
  // reported and "x" configured, the ids are "ace-step-1.5" and "x", both with the source
  // "default".
  const ids = new Set([...(reported.length > 0 ? reported : [MODEL]), ...instance.models]);
  return [...ids].map((id) => {
    const source = reported.includes(id) ? "detected" : "default";
    const named = id === MODEL ? { displayName: "ACE-Step 1.5" } : {};
    return listedModel(instance, id, SONGS, source, named);
  });
}

/** The server puts most answers into another one, and some failures under a good status. */
function unwrap(answer: unknown): { readonly content?: unknown; readonly error?: string } {
  const { code, data, error, message } = rec(answer);
  if (typeof code === "number" && code !== 0 && code !== 200) {
    return { error: str(error) || str(message) || `error ${code}` };
  }
  // An answer without a wrapper has no `data` and is its own content.
  return { content: data ?? answer };
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  // This goes through `deps.fetch` and not `requestJson`, so that a refused response is at hand
  // for `failureOf`.
  const response = await deps.fetch(`${instance.baseUrl}/release_task`, {
    method: "POST",
    headers: jsonHeaders(instance, bearer(instance)),
    body: JSON.stringify(aceStepBody(request)),
    signal: request.signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const { content, error } = unwrap(await response.json());
  const taskId = str(rec(content).task_id);
  // An error in the wrapper leaves `content` undefined, so this check catches it as well as an
  // answer without an id.
  if (!taskId) {
    yield noImage(instance, error ?? "it took the job without saying which it was");
    return;
  }
  yield { type: "queued", ahead: 0 };
  yield* followed(instance, deps, request, taskId, pollMs);
}

async function* followed(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { signal }: ImageRequest,
  taskId: string,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  const headers = jsonHeaders(instance, bearer(instance));
  const statusUrl = `${instance.baseUrl}/query_result`;
  let failures = 0;
  while (failures <= MAX_POLL_FAILURES) {
    // Waiting comes first, so that each `continue` below also pauses before the next request.
    await waitFor(pollMs, signal);
    const asked = { method: "POST", headers, body: { task_id_list: [taskId] }, signal };
    // A failed poll gives undefined, which the check below tells from an answer. An abort is
    // thrown on instead, so that it doesn't count as a failure.
    const answer = await requestJson(deps, instance, statusUrl, asked).catch(() => {
      signal.throwIfAborted();
      failures += 1;
    });
    if (answer === undefined) continue;
    const task = taskIn(answer, taskId);
    if (task.status !== 1) {
      yield stateEvent(instance, task);
      continue;
    }
    const url = fileUrl(instance, task.result);
    if (url === undefined) {
      yield noImage(instance, "its answer had no file");
      return;
    }
    // The address comes from the server's answer and the request carries the instance's headers,
    // so the host is checked before anything is sent.
    const file = await deps.fetch(assertOwnHost(instance, url), { headers, signal });
    if (file.ok) yield* soundResult(instance, file, "its file was empty");
    else yield await failureOf(instance, file);
    return;
  }
  yield noImage(instance, "it stopped answering while the music was made", true);
}

/**
 * JSON.stringify leaves out undefined fields, so what the request doesn't set isn't sent. Seconds
 * are rounded to whole ones: 30.4 becomes 30.
 */
function aceStepBody({ model, prompt, audio, seed, tuning }: ImageRequest): object {
  return {
    task_type: "text2music",
    prompt,
    lyrics: audio?.instrumental ? "[instrumental]" : (audio?.lyrics ?? ""),
    audio_duration: audio?.seconds && Math.round(audio.seconds),
    vocal_language: audio?.language,
    seed,
    // The server draws its own, whatever it was given.
    use_random_seed: seed === undefined ? undefined : false,
    inference_steps: tuning.steps,
    audio_format: "mp3",
    batch_size: 1,
    thinking: false,
    model: model === MODEL ? undefined : model,
  };
}

type Task = Readonly<Record<string, unknown>>;

/**
 * Finds the job's record. An error and a lost job both become a task with status 2, so that
 * `stateEvent` knows one form of failure.
 */
function taskIn(answer: unknown, taskId: string): Task {
  const { content, error } = unwrap(answer);
  if (error !== undefined) return { status: 2, error };
  if (!Array.isArray(content)) return rec(content);
  // An entry without an id gets the wanted one by default and so counts as a match.
  const task = content.filter(isRecord).find(({ task_id = taskId }) => task_id === taskId);
  // Status 0 with an empty list means that the server doesn't know the job. If the result is
  // missing or has an entry, the job still counts as running.
  const isForgotten = !task || (task.status === 0 && isEmpty(task.result));
  return isForgotten ? { status: 2, error: "the server was restarted and lost the job" } : task;
}

/** That the job has failed, or how it gets on. */
function stateEvent(instance: ImageInstance, { status, result, ...task }: Task): ImageEvent {
  const inner = firstOf(result);
  if (status === 2) {
    return noImage(instance, str(task.error) || str(inner.error) || "the job failed");
  }
  // The task's own progress goes before that in its result. With neither, the fraction is left out
  // instead of being told as 0.
  const fraction = num(task.progress) ?? num(inner.progress);
  return { type: "progress", ...(fraction !== undefined && { fraction: clamp(fraction, 0, 1) }) };
}

/** Some versions write the result as a text of its own, and some as a list. */
const parsed = (result: unknown) => (typeof result === "string" ? parseJson(result) : result);

const isEmpty = (result: unknown) => {
  const list = parsed(result);
  return Array.isArray(list) && list.length === 0;
};

function firstOf(result: unknown): Readonly<Record<string, unknown>> {
  const list = parsed(result);
  return rec(Array.isArray(list) ? list[0] : list);
}

/**
 * Resolves a relative path against the base URL; a leading slash starts at the root of its host.
 * An absolute address keeps its own host, which the caller has to check. Text that can't be parsed
 * is returned as it is.
 */
function fileUrl({ baseUrl }: ImageInstance, result: unknown): string | undefined {
  const { file, url, audio_path } = firstOf(result);
  const found = str(file) || str(url) || str(audio_path);
  return found && (URL.parse(found, `${baseUrl}/`)?.href ?? found);
}
