import { parseJson, rec } from "../../loose-values.ts";
import type { ImageEvent } from "../media-adapter.ts";
import type { PaidJob } from "./paid-job.ts";
import { failureOf } from "./service-answers.ts";
import { waitFor } from "./wait-for.ts";

export interface FollowedJob {
  readonly url: string;
  /** The pause after the nth look, from 0. */
  readonly pauseMs: (look: number) => number;
  /** What a look has shown, unless it was empty. After a `finish` there is no other. */
  readonly read: (
    state: Readonly<Record<string, unknown>>,
    httpStatus: number,
  ) => Iterable<ImageEvent> | AsyncIterable<ImageEvent>;
}

/** Looks at a job until it has ended. The first look comes at once. */
export async function* followJob(
  job: PaidJob,
  { url, pauseMs, read }: FollowedJob,
): AsyncGenerator<ImageEvent, void, undefined> {
  for (let look = 0; ; look += 1) {
    const answer = await job.look(url);
    if (answer && !answer.ok) {
      yield await failureOf(job.instance, answer);
      return;
    }
    const text = await answer?.text();
    for await (const event of answer && text ? read(rec(parseJson(text)), answer.status) : []) {
      yield event;
      if (event.type === "finish") return;
    }
    await waitFor(pauseMs(look), job.signal);
  }
}
