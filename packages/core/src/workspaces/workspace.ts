import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { RunnerClient } from "./runner-client.ts";

/** A folder that is open, on whichever machine it lies. Opened again, it is the same object. */
export interface Workspace {
  readonly id: string;
  readonly kind: WorkspaceSummary["kind"];
  /** The SSH host or the codespace's name. */
  readonly host: string | null;
  /** The linked computer that holds the folder, or reaches it. */
  readonly deviceId: string | null;
  readonly root: string;
  /** The home folder on the machine that holds it. */
  readonly home: string;
  readonly pathSep: string;
  /** Set for a folder that was made for one chat. */
  readonly sandbox?: Sandbox;
  readonly runner: Pick<RunnerClient, "call">;
}

export interface Sandbox {
  /** The machine itself keeps commands to the folder. */
  readonly confined: boolean;
}
