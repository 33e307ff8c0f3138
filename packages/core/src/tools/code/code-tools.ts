import type { BlobStore } from "../../store/blob-store.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { AgentTool, ToolCallContext } from "../agent-tool.ts";

export interface CodeToolsDeps {
  /** Where pictures go that Read shows; without it they can't be shown. */
  readonly blobs?: Pick<BlobStore, "put"> | undefined;
  /** Awaited before a tool changes a file; gets the path as the model wrote it. */
  readonly checkpoint?: ((context: ToolCallContext, path: string) => Promise<void>) | undefined;
  readonly background?: BackgroundCommands | undefined;
}

/** Who hears of commands that run on after their call. */
export interface BackgroundCommands {
  started(context: ToolCallContext, command: BackgroundCommand): void;
  killed(context: ToolCallContext, execId: string): void;
}

export interface BackgroundCommand {
  readonly execId: string;
  readonly command: string;
  /** What it achieves, in the model's words. */
  readonly description?: string | undefined;
}

/** Read, Write, Edit, Glob, Grep, Bash, BashOutput and KillShell for a folder. */
export function createCodeTools(_workspace: Workspace, _deps: CodeToolsDeps = {}): AgentTool[] {
  return [];
}
