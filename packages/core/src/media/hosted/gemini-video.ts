/*
 * Makes a clip with one POST and reports the outcome as events. The answer has to be completed and
 * to hold a clip, which comes either as inline data or as the address of a file. A file is looked
 * at again and again until it is active, and then downloaded. Failures that the service reports
 * become the closing event, while errors thrown by a fetch go on to the caller.
 */
import { arr, parseJson, rec, str } from "../../loose-values.ts";
import { toBase64 } from "../../providers/images/data-url.ts";
import { redact } from "../../providers/redact.ts";
import type {
  ImageAdapterDeps,
  ImageEvent,
  ImageFinish,
  ImageInstance,
  ImageRequest,
  VideoJob,
} from "../media-adapter.ts";
import { PaidJob } from "../requests/paid-job.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import {
  failure,
  failureOf,
  noImage,
  refusal,
  soundsRefused,
} from "../requests/service-answers.ts";
import { waitFor } from "../requests/wait-for.ts";
import { geminiHeaders, geminiRoot } from "./gemini-access.ts";
import { readClip } from "./hosted-video.ts";

/**
 * Waits count from 0, so a file gets up to 101 looks with 100 pauses between them.
 */
const MAX_FILE_POLLS = 100;

type Answer = Readonly<Record<string, unknown>>;

/** One request makes the clip, which then may have to be fetched as a file. */
export async function* geminiVideo(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  job: VideoJob,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { signal } = request;
  const root = `${geminiRoot(instance)}/v1beta`;
  const headers = geminiHeaders(instance);
  const body = JSON.stringify(videoBody(request, job));
  const response = await deps.fetch(`${root}/interactions`, {
    method: "POST",
    headers,
    body,
    signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const answer = rec(parseJson(await response.text()));
  const clip = clipOf(answer);
  // A clip alone isn't enough: with any other status it is left aside and the status is reported.
  if (answer.status !== "completed" || !clip) {
    yield unfinished(instance, answer, clip !== undefined);
    return;
  }
  const data = str(clip.data);
  if (data) {
    yield { type: "video", bytes: bytesOfBase64(data) };
    yield { type: "finish", reason: "done" };
    return;
  }
  // An address with "files/abc-1:download" gives "abc-1". Without a match the empty list leaves
  // the id undefined.
  const [, fileId] = /files\/([\w-]+)/.exec(str(clip.uri) ?? "") ?? [];
  if (!fileId) {
    yield noImage(instance, "the video had no file");
    return;
  }
  // Built anew from the id, so that the key goes nowhere else.
  const paid = new PaidJob(instance, deps, { headers, signal });
  yield* hostedFile(paid, `${root}/files/${fileId}`, pollMs);
}

/**
 * A first frame turns the input into a list, picture before text, and names the task; otherwise
 * the prompt goes as a plain string. Fields left undefined, such as a missing aspect ratio, vanish
 * in JSON.
 */
function videoBody({ model, prompt, aspectRatio }: ImageRequest, job: VideoJob): object {
  const { firstFrame, resolution } = job;
  const text = { type: "text", text: prompt };
  return {
    model,
    input: firstFrame
      ? [{ type: "image", data: toBase64(firstFrame.bytes), mime_type: firstFrame.mime }, text]
      : prompt,
    store: false,
    response_format: { type: "video", aspect_ratio: aspectRatio, resolution, delivery: "uri" },
    ...(firstFrame && { generation_config: { video_config: { task: "image_to_video" } } }),
  };
}

/**
 * Steps other than the model's output are passed over, and the first video found wins.
 */
function clipOf({ steps }: Answer): Answer | undefined {
  return arr(steps)
    .map(rec)
    .filter(({ type }) => type === "model_output")
    .flatMap(({ content }) => arr(content).map(rec))
    .find(({ type }) => type === "video");
}

function unfinished(instance: ImageInstance, answer: Answer, hasClip: boolean): ImageFinish {
  const status = str(answer.status) ?? "unknown";
  // An error without a message, or with an empty one, is told by its code.
  const told = arr(answer.errors)
    .flatMap((error) => str(rec(error).message) || str(rec(error).code) || [])
    .join(" ");
  const isCompleted = status === "completed";
  const state = isCompleted ? "its answer had no video" : `the job ended as ${status}`;
  const message = told || state;
  // An answer that does hold a clip is not taken for a refusal. "incomplete" counts as one even
  // when the service gives no reason.
  if (!hasClip && (soundsRefused(message) || status === "incomplete")) {
    return refusal(instance, told);
  }
  if (isCompleted) return noImage(instance, message);
  return providerError(`${instance.name}: ${redact(message, instance)}`);
}

async function* hostedFile(
  paid: PaidJob,
  url: string,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { instance, signal } = paid;
  for (let waits = 0; ; waits += 1) {
    const answer = await paid.look(url);
    if (answer && !answer.ok) {
      yield await failureOf(instance, answer);
      return;
    }
    // A look that brings no answer reads as an empty text, so it has no state and counts as one
    // more wait.
    const { state } = rec(parseJson((await answer?.text()) ?? ""));
    if (state === "ACTIVE") break;
    if (state === "FAILED" || waits === MAX_FILE_POLLS) {
      yield providerError(`${instance.name} could not prepare the video file.`);
      return;
    }
    // Sent before each pause, so two looks at an unready file give two progress events.
    yield { type: "progress" };
    await waitFor(pollMs, signal);
  }
  // The plain address tells the file's state; this form of it gives the bytes.
  yield* await readClip(paid, `${url}:download?alt=media`);
}

const providerError = (message: string) =>
  failure({ code: "provider_error", message, retryable: false });
