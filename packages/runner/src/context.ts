import type { Outbox } from "./outbox.ts";
import type { Roots } from "./roots.ts";
import type { Sessions } from "./sessions.ts";
import type { WorkerPool } from "./worker-pool.ts";

/** What the methods share from the handshake on. */
export interface RunnerContext {
  readonly roots: Roots;
  /** The real path of the workspace's root. */
  readonly root: string;
  /** The program that runs shell commands. */
  readonly shell: string;
  /** The environment of whatever is started. */
  readonly env: NodeJS.ProcessEnv;
  readonly sessions: Sessions;
  readonly workers: WorkerPool;
  /** Those for searches alone: one that never ends must not keep others from reading files. */
  readonly searchers: WorkerPool;
  readonly outbox: Outbox;
}
