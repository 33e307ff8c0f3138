/*
 * Makes music and sound effects with Stability's audio models and lists what those can do. A
 * request goes out as a multipart form, and the status of the answer decides the rest: 202 means a
 * job that is polled for by its id, and other statuses go straight to the end. Both ways meet in
 * one function, which turns the last answer into sound or a failure.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { rec, str } from "../../loose-values.ts";
import { bearer, mergedHeaders } from "../../providers/http/provider-request.ts";
import type {
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { textFields } from "../requests/form-fields.ts";
import { type FormField, multipart } from "../requests/multipart.ts";
import { failureOf, listedModel, noImage } from "../requests/service-answers.ts";
import { waitFor } from "../requests/wait-for.ts";
import { soundResult } from "./sound-answers.ts";
import { soundModel } from "./sound-model.ts";

interface StableAudioModel {
  readonly name?: string;
  /**
   * The upper end of the durations that the model offers; the lower one is 1 second.
   */
  readonly maxSeconds: number;
  /** It takes the request as a job, and the sound is fetched later. */
  readonly isSlow?: boolean;
}

const MODELS: Readonly<Record<string, StableAudioModel>> = {
  "stable-audio-3": { name: "Stable Audio 3", maxSeconds: 380, isSlow: true },
  "stable-audio-2.5": { name: "Stable Audio 2.5", maxSeconds: 190 },
};
/**
 * Stands in for ids that aren't in the table, so a model typed in by hand can be used as well. It
 * has no name, which marks such a model as "default" in the list.
 */
const OTHERS: StableAudioModel = { maxSeconds: 190 };

export function stabilityAudioModels(instance: ImageInstance): ListedMediaModel[] {
  // The set keeps the first place of an id, so a known model that was also typed in is listed
  // once, with its name and limits.
  return [...new Set([...Object.keys(MODELS), ...instance.models])].map((id) => {
    const { name, maxSeconds } = MODELS[id] ?? OTHERS;
    const source = name === undefined ? "default" : "catalog";
    return listedModel(instance, id, capabilitiesOf(maxSeconds), source, { displayName: name });
  });
}

const capabilitiesOf = (max: number): ImageCapabilities =>
  soundModel(
    {
      kinds: ["music", "sound"],
      durations: { kind: "range", min: 1, max, step: 1 },
      defaultSeconds: 30,
      lyrics: false,
      vocals: "none",
    },
    { seed: true },
  );

const POLL_MS = 2000;
/**
 * Failures are counted over the whole job, not in a row: five are borne and the sixth ends it.
 */
const MAX_POLL_FAILURES = 5;

/** Music and sound effects, by the service that also has Stability's pictures. */
export async function* stabilityAudio(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  request: ImageRequest,
  pollMs = POLL_MS,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { isSlow } = MODELS[request.model] ?? OTHERS;
  const form = multipart(stabilityAudioForm(request));
  // The route differs with the kind of model, and so does the accepted type: a slow one first
  // answers with JSON about the job, the others with the sound.
  const route = isSlow ? "stable-audio" : "stable-audio-2";
  const response = await deps.fetch(`${instance.baseUrl}/v2beta/audio/${route}/text-to-audio`, {
    method: "POST",
    headers: {
      ...headersOf(instance, isSlow ? "application/json" : "audio/*"),
      "content-type": form.contentType,
    },
    body: form.body,
    signal: request.signal,
  });
  // The status decides here, not isSlow, so a sound that comes at once is taken from a slow model
  // too.
  if (response.status !== 202) {
    yield* ended(instance, response);
    return;
  }
  // The id is the only handle on the job; without it the sound can't be fetched.
  const id = str(rec(await response.json()).id);
  if (id) {
    yield { type: "queued", ahead: 0 };
    yield* followed(instance, deps, request, id, pollMs);
  } else {
    yield noImage(instance, "it took the job without saying which it was");
  }
}

const headersOf = (instance: ImageInstance, accept: string) =>
  mergedHeaders(instance.headers, { accept }, bearer(instance));

function stabilityAudioForm({ model, prompt, audio, seed }: ImageRequest): FormField[] {
  // Looks for the mark in either case, so a prompt that has it already doesn't get a second one.
  const isEffect = audio?.kind === "sound" && !/TrackType: *SFX/i.test(prompt);
  return textFields({
    prompt: isEffect ? `${prompt}\nTrackType: SFX` : prompt,
    model,
    duration: audio?.seconds && Math.round(audio.seconds),
    seed,
    output_format: "mp3",
  });
}

async function* followed(
  instance: ImageInstance,
  { fetch }: Pick<ImageAdapterDeps, "fetch">,
  { signal }: ImageRequest,
  id: string,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  // The id comes from the service and is encoded so that it stays one part of the path: "job 1"
  // becomes job%201.
  const url = `${instance.baseUrl}/v2beta/audio/results/${encodeURIComponent(id)}`;
  const headers = headersOf(instance, "audio/*");
  let failures = 0;
  while (failures <= MAX_POLL_FAILURES) {
    // Waits before the first poll too, since the job has only just been taken.
    await waitFor(pollMs, signal);
    // A lost connection counts as a failure like a 5xx status, so it doesn't end the job by
    // itself.
    const response = await fetch(url, { headers, signal }).catch(() => undefined);
    // The catch above also swallows an abort. Without this line a cancelled job would be counted
    // as a failed poll and asked for again.
    signal.throwIfAborted();
    if (!response || response.status >= 500) {
      failures += 1;
      // A body that nobody reads is cancelled, so that it doesn't hold its connection while
      // polling goes on.
      await response?.body?.cancel();
    } else if (response.status === 202) {
      await response.body?.cancel();
      yield { type: "progress" };
    } else {
      yield* ended(instance, response);
      return;
    }
  }
  // The last argument marks the error as one that can be tried again.
  yield noImage(instance, "it stopped answering while the sound was made", true);
}

/**
 * Takes the last answer of a job, whether it came at once or after polling.
 */
async function* ended(
  instance: ImageInstance,
  response: Response,
): AsyncGenerator<ImageEvent, void, undefined> {
  if (response.ok) yield* soundResult(instance, response);
  // With these statuses the service always means the request itself.
  else yield await failureOf(instance, response, (status) => status === 403 || status === 422);
}
