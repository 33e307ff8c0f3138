import { num, rec, str } from "../../loose-values.ts";
import { clamp } from "../durations.ts";
import type { ImageEvent } from "../media-adapter.ts";
import { waitFor } from "../requests/wait-for.ts";
import { previewEvent } from "./preview-event.ts";

/**
 * How the running job gets on, until the signal fires or the server turns out not to tell.
 * @param ask fails when the server can't be reached
 */
export async function* watchProgress(
  ask: () => Promise<Response>,
  signal: AbortSignal,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  const news = new News();
  for (;;) {
    await waitFor(pollMs, signal).catch(() => {});
    if (signal.aborted) return;
    const response = await ask().catch(() => undefined);
    if (signal.aborted) return;
    // What a poll misses, the next one tells.
    if (response?.ok) yield* news.in(rec(await response.json().catch(() => ({}))));
    else await response?.body?.cancel();
    if (response?.status === 404) return;
  }
}

/** What an answer tells that those before it didn't. */
class News {
  #isLoading = false;
  #progress = "";
  #preview = "";

  *in(answer: Readonly<Record<string, unknown>>): Generator<ImageEvent, void, undefined> {
    const state = rec(answer.state);
    const fraction = clamp(num(answer.progress) ?? 0, 0, 1);
    const isIdle = !num(state.job_count) && fraction === 0;
    if (isIdle) return;
    const step = num(state.sampling_step) ?? 0;
    const steps = num(state.sampling_steps) ?? 0;
    if (steps === 0) {
      if (!this.#isLoading) yield { type: "loading" };
      this.#isLoading = true;
    } else if (this.#progress !== `${step} ${steps} ${fraction}`) {
      this.#progress = `${step} ${steps} ${fraction}`;
      const seconds = num(answer.eta_relative) ?? 0;
      const eta = seconds > 0 && step > 0 ? { etaMs: Math.round(seconds * 1000) } : {};
      yield { type: "progress", step, steps, fraction, ...eta };
    }
    const preview = str(answer.current_image) ?? "";
    if (preview && preview !== this.#preview) {
      this.#preview = preview;
      const event = previewEvent(preview);
      if (event) yield event;
    }
  }
}
