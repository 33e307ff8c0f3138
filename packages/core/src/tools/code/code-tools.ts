import type { BlobStore } from "../../store/blob-store.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { AgentTool } from "../agent-tool.ts";
import { type Checkpoint, createFileTools } from "./file-tools.ts";
import { createSearchTools } from "./search-tools.ts";
import { type BackgroundCommands, createBashTools } from "./shell-tools.ts";

export interface CodeToolsDeps {
  /** Where pictures go that Read shows; without it they can't be shown. */
  readonly blobs?: Pick<BlobStore, "put"> | undefined;
  readonly checkpoint?: Checkpoint | undefined;
  readonly background?: BackgroundCommands | undefined;
}

/** Read, Write, Edit, Glob, Grep, Bash, BashOutput and KillShell for a folder. */
export const createCodeTools = (
  workspace: Workspace,
  { blobs, checkpoint, background }: CodeToolsDeps = {},
): AgentTool[] => [
  ...createFileTools(workspace, blobs, checkpoint),
  ...createSearchTools(workspace),
  ...createBashTools(workspace, background),
];
