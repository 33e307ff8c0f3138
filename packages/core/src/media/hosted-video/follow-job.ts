import { rec } from "../../loose-values.ts";
import { failureOf } from "../hosted/service-answers.ts";
import { waitFor } from "../hosted/wait-for.ts";
import type { ImageAdapterDeps, ImageEvent, ImageInstance } from "../media-adapter.ts";
import { Patience } from "./patience.ts";

export interface FollowedJob {
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly signal: AbortSignal;
  /** The pause after the nth look, from 0. */
  readonly pauseMs: (look: number) => number;
  /** What a look has shown. After a `finish` there is no other. */
  readonly read: (
    state: Readonly<Record<string, unknown>>,
  ) => Iterable<ImageEvent> | AsyncIterable<ImageEvent>;
}

/** Looks at a job until it has ended. The first look comes at once. */
export async function* followJob(
  instance: ImageInstance,
  { fetch }: Pick<ImageAdapterDeps, "fetch">,
  { url, headers, signal, pauseMs, read }: FollowedJob,
): AsyncGenerator<ImageEvent, void, undefined> {
  const patience = new Patience();
  for (let look = 0; ; look += 1) {
    const response = await fetch(url, { headers, signal });
    if (!patience.bears(response)) {
      yield await failureOf(instance, response);
      return;
    }
    if (response.ok) {
      for await (const event of read(rec(await response.json()))) {
        yield event;
        if (event.type === "finish") return;
      }
    } else {
      await response.body?.cancel();
    }
    await waitFor(pauseMs(look), signal);
  }
}
