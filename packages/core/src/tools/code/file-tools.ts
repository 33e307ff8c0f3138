import type { BlobStore } from "../../store/blob-store.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { AgentTool, ToolCallContext } from "../agent-tool.ts";
import { createEditTool } from "./edit-tool.ts";
import { createReadTool } from "./read-tool.ts";
import { createWriteTool } from "./write-tool.ts";

/** Awaited before a tool changes a file; gets the path as the model wrote it. */
export type Checkpoint = (context: ToolCallContext, path: string) => Promise<void>;

export const createFileTools = (
  { runner }: Pick<Workspace, "runner">,
  blobs?: Pick<BlobStore, "put">,
  checkpoint?: Checkpoint,
): AgentTool[] => [
  createReadTool(runner, blobs),
  createWriteTool(runner, checkpoint),
  createEditTool(runner, checkpoint),
];
