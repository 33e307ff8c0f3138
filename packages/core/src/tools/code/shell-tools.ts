/*
 * Assembles the three tools for shell commands around one workspace and defines how a listener
 * hears of background commands. Bash and KillShell get the listener, since they start and end such
 * commands; BashOutput only reads and goes without.
 */
import type { Workspace } from "../../workspaces/workspace.ts";
import type { AgentTool, ToolCallContext } from "../agent-tool.ts";
import { createBashOutputTool, createKillShellTool } from "./background-tools.ts";
import { createBashTool } from "./bash-tool.ts";

export type ShellFolder = Pick<Workspace, "runner" | "root" | "shellFor">;

/** Who hears of commands that run on after their call. */
export interface BackgroundCommands {
  started(context: ToolCallContext, command: BackgroundCommand): void;
  killed(context: ToolCallContext, execId: string): void;
}

export interface BackgroundCommand {
  /**
   * The ID that the model passes to BashOutput and KillShell, and that `killed` reports again.
   */
  readonly execId: string;
  readonly command: string;
  /** What it achieves, in the model's words. */
  readonly description?: string;
}

export const createBashTools = (
  workspace: ShellFolder,
  background?: BackgroundCommands,
): AgentTool[] => [
  createBashTool(workspace, background),
  createBashOutputTool(workspace),
  createKillShellTool(workspace, background),
];
