/*
 * Gives Glob and Grep the same folder, so that both search one workspace and come as a pair.
 */
import type { AgentTool } from "../agent-tool.ts";
import type { SearchedFolder } from "./below-root.ts";
import { createGlobTool } from "./glob-tool.ts";
import { createGrepTool } from "./grep-tool.ts";

export const createSearchTools = (workspace: SearchedFolder): AgentTool[] => [
  createGlobTool(workspace),
  createGrepTool(workspace),
];
