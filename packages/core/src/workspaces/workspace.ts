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
  /** Of that machine, as its runner names them. */
  readonly os: string;
  readonly shell: string;
  readonly pathSep: string;
  /** The person trusts what the folder says itself: its settings, hooks, instructions and skills. */
  readonly trusted: boolean;
  /** Set for a folder that was made for one chat. */
  readonly sandbox?: Sandbox;
  /** Always leads to the runner that serves the folder now. */
  readonly runner: WorkspaceRunner;
  /** The id of the session's own shell there, which is opened on first use. */
  shellFor(sessionId: string): Promise<string>;
}

export type WorkspaceRunner = Pick<RunnerClient, "call" | "on" | "info" | "exited">;

export interface Sandbox {
  /** The machine itself keeps commands to the folder. */
  readonly confined: boolean;
}
