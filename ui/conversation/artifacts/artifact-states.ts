import { rpcClient } from "../../client/rpc-client.ts";

const ARTIFACT_STATE_DEBOUNCE_MS = 250;
const longestFlushMs = 500;

interface PendingState {
  readonly id: string;
  readonly version: number;
  /** JSON. */
  readonly state: string;
  /** The page reported it by itself, before anybody touched it. */
  readonly initial: boolean;
  readonly timer: ReturnType<typeof setTimeout>;
}

const pending = new Map<string, PendingState>();
const inFlight = new Set<Promise<unknown>>();

/** Sends what was picked in an artifact's page, once it stops changing. */
export function queueArtifactState(
  id: string,
  version: number,
  state: string,
  initial: boolean,
): void {
  const key = `${id}:${version}`;
  const before = pending.get(key);
  clearTimeout(before?.timer);
  const timer = setTimeout(() => send(key), ARTIFACT_STATE_DEBOUNCE_MS);
  pending.set(key, { id, version, state, initial: initial && (before?.initial ?? true), timer });
}

/** The assistant is told of what was picked with the next message, so it goes first; never for long. */
export async function flushArtifactStates(): Promise<void> {
  for (const key of [...pending.keys()]) send(key);
  if (!inFlight.size) return;
  const { promise: tooLong, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, longestFlushMs);
  await Promise.race([Promise.allSettled([...inFlight]), tooLong]);
  clearTimeout(timer);
}

function send(key: string): void {
  const entry = pending.get(key);
  if (!entry) return;
  clearTimeout(entry.timer);
  pending.delete(key);
  const { id, version, state, initial } = entry;
  const call = rpcClient
    .call("artifacts.setState", { id, version, state, initial })
    // The page's next report tells it again.
    .catch(() => {})
    .finally(() => inFlight.delete(call));
  inFlight.add(call);
}
