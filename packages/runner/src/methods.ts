import type { RunnerMethod, RunnerParams, RunnerResult } from "@velmora/protocol/runner";

/** How some of the protocol's methods are answered; the signal fires when the call is cancelled. */
export type Methods<Name extends RunnerMethod> = {
  readonly [Method in Name]: (
    params: RunnerParams<Method>,
    signal: AbortSignal,
  ) => RunnerResult<Method> | Promise<RunnerResult<Method>>;
};
