import type { PermissionMode } from "@velmora/protocol/settings";
import type { PathFlavor } from "../fs/path-ops.ts";

/** A tool call as permissions see it. */
export interface JudgedCall {
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
}

/** Lists of rule texts, such as `Bash(npm test *)` or `Read(~/notes/**)`. */
export interface PermissionRules {
  readonly allow: readonly string[];
  readonly ask: readonly string[];
  readonly deny: readonly string[];
}

/** What a call is judged by. */
export interface PermissionContext {
  readonly mode: PermissionMode;
  readonly rules: PermissionRules;
  /** The workspace root, against which the tools read relative paths. */
  readonly cwd: string;
  /**
   * Where the session's shell stands: it keeps its folder from one command to the next. Absent for
   * a shell that is still in `cwd`, null when nobody knows.
   */
  readonly shellCwd?: string | null;
  /** The home folder on the computer that holds the workspace. */
  readonly home: string;
  readonly projectRoot: string | null;
  /** The folders in which the session may work, the workspace root first. */
  readonly roots: readonly string[];
  /** How the workspace's paths read; the backend's own way when absent. */
  readonly flavor?: PathFlavor;
  readonly isReadOnly: (toolName: string) => boolean;
  /** Whether this turn offers a tool; absent when every tool is. */
  readonly offers?: (toolName: string) => boolean;
  /** The connector whose tool is called. */
  readonly connector?: string;
  /** The call belongs to the turn of a guest in a shared session. */
  readonly guest?: boolean;
  /** What a screenshot would take in now; only Auto mode asks. */
  readonly screen?: "whole" | "window" | null;
}

export interface PermissionDecision {
  /** `review` hands the call to Auto mode's reviewer. */
  readonly behavior: "allow" | "ask" | "deny" | "review";
  /** A sentence for the person, the reviewer or the model that made the call. */
  readonly reason: string;
  /** The rule that decided, as it was written. */
  readonly rule?: string;
  /** Why the command is dangerous. Only the person or the reviewer may then let it run. */
  readonly warning?: string;
}
