import type { Clock } from "../../clock.ts";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";
import type { MediaDeps } from "./maker-deps.ts";
import type { ProgressReporter } from "./progress-reporter.ts";

export interface ServerTurn {
  readonly model: ResolvedImageModel;
  readonly sessionId: string;
  readonly signal: AbortSignal;
  readonly reporter: ProgressReporter;
}

const FREE_TIMEOUT_MS = 15_000;

/** Does a job once the model's server has room for it, and leaves the server as it should be. */
export async function inServerTurn<Result>(
  { registry }: Pick<MediaDeps, "registry">,
  clock: Pick<Clock, "timeout">,
  { model, sessionId, signal, reporter }: ServerTurn,
  work: () => Promise<Result>,
): Promise<Result> {
  const { adapter, config } = model;
  const release = await registry.hold(model, signal, {
    owner: sessionId,
    onWait: (ahead) => reporter.tell({ phase: "queued", ahead: ahead ?? undefined }),
  });
  try {
    if (config.sharesGpuWith) {
      reporter.tell({ phase: "freeing" });
      await registry.freeText(config, signal);
    }
    reporter.tell({ phase: "generating" });
    return await work();
  } finally {
    if (config.freeAfterRun) {
      // Memory that stays taken is no reason to lose what was made.
      await adapter.free?.(clock.timeout(FREE_TIMEOUT_MS)).catch(() => {});
    }
    release();
  }
}
