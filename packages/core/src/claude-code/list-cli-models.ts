/*
 * Starts the program, sends it one initialize request and turns the models in its reply into a
 * list. One promise is settled by whichever comes first: the reply, the end of the process, the
 * timeout or the caller's signal. The finally block then clears the timer and the listener and
 * ends the process, whatever the outcome.
 */
import { randomUUID } from "node:crypto";
import { arr, isRecord, rec, str, strings } from "../loose-values.ts";
import { CliProcess } from "./cli-process.ts";
import { BARE_RUN } from "./launch.ts";
import type { Environment, StartProcess } from "./start-process.ts";

const TIMEOUT_MS = 30_000;

export interface CliModel {
  readonly id: string;
  readonly displayName: string;
  /** Empty for a model that takes no effort. */
  readonly effortLevels: readonly string[];
}

/** Asks the program which models it offers. No model is asked anything. */
export async function listCliModels(
  spawn: StartProcess,
  program: string,
  options: { readonly cwd: string; readonly env: Environment },
  signal?: AbortSignal,
): Promise<CliModel[]> {
  if (signal?.aborted) throw new Error("Cancelled.");
  const args = [...BARE_RUN.streaming, ...BARE_RUN.isolated, "--no-session-persistence"];
  const { promise, resolve, reject } = Promise.withResolvers<CliModel[]>();
  const fail = (message: string) => reject(new Error(message));
  const cancel = () => fail("Cancelled.");
  signal?.addEventListener("abort", cancel, { once: true });
  const timer = setTimeout(fail, TIMEOUT_MS, "Claude Code did not list its models in time.");
  // Stays undefined if spawn throws, in which case the finally block still has the timer and the
  // listener to clear.
  let cli: CliProcess | undefined;
  try {
    cli = new CliProcess(spawn(program, args, options), {
      onLine: ({ type, response }) => {
        if (type === "control_response") resolve(modelsFrom(rec(rec(response).response).models));
      },
      // Once the promise is settled these calls have no effect, so an end that follows the reply
      // does not turn it into a failure.
      onEnd: (_why, _lastError, failure) =>
        failure ? reject(failure) : fail("Claude Code ended before it listed its models."),
    });
    const request = { subtype: "initialize" };
    cli.write({ type: "control_request", request_id: randomUUID(), request });
    return await promise;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", cancel);
    cli?.end();
  }
}

/** Each model once, under the best of its names. */
function modelsFrom(raw: unknown): CliModel[] {
  const models = new Map<string, CliModel>();
  for (const entry of arr(raw).filter(isRecord)) {
    const { value, displayName, supportsEffort, supportedEffortLevels } = entry;
    const id = str(entry.resolvedModel) || str(value) || "";
    if (!id.startsWith("claude-")) continue;
    const name = value === "default" ? "" : str(displayName);
    const known = models.get(id);
    // If "default" and a named entry both resolve to one id, the named one wins in either order:
    // it replaces a default that came first, and a default that comes later is skipped here.
    // Replacing keeps the id's first place in the list.
    if (known && !name) continue;
    models.set(id, {
      id,
      displayName: name ? `Claude ${name}` : id,
      effortLevels: supportsEffort === true ? strings(supportedEffortLevels) : [],
    });
  }
  return [...models.values()];
}
