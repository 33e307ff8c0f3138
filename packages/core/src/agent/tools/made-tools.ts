/*
 * Builds the sub-agent tool and the two artifact tools for one session, since they depend on its
 * mode, its folder and the agents in its catalog. Nothing is kept between calls, so a changed
 * folder or catalog needs a new set.
 */
import type { AgentTool } from "../../tools/agent-tool.ts";
import { createArtifactStateTool } from "../../tools/artifacts/artifact-state-tool.ts";
import { contentArtifactTool } from "../../tools/artifacts/content-artifact-tool.ts";
import { fileArtifactTool } from "../../tools/artifacts/file-artifact-tool.ts";
import { createAgentTool, type Delegate } from "../../tools/session/sub-agent-tool.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { ChatServiceDeps, ExtensionCatalog } from "../ports.ts";
import type { SessionFacts } from "./offers.ts";

export interface MadeToolsDeps extends Pick<ChatServiceDeps, "artifacts"> {
  readonly delegate: Delegate;
  readonly now: () => number;
}

/** The tools that are made for one session, as they depend on its folder or on what its person defined. */
export function madeTools(
  { artifacts, delegate, now }: MadeToolsDeps,
  { mode }: SessionFacts,
  folder: Workspace | null,
  { agents }: ExtensionCatalog,
): AgentTool[] {
  // With mode "code" and a null folder the content tool is built, as the file tool needs a folder
  // to work on.
  const files = mode === "code";
  return [
    createAgentTool(delegate, agents),
    files && folder ? fileArtifactTool(artifacts, folder) : contentArtifactTool(artifacts),
    createArtifactStateTool(artifacts, { files, now }),
  ];
}
