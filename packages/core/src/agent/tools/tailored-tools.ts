/*
 * Makes the tools that can't be shared between sessions, because they hold on to a folder or to
 * the agents in the catalog. The list is made without regard to what the session may use; the
 * caller filters it by name. When a session moves, the caller builds it again for the new folder.
 */
import type { Checkpoints } from "../../checkpoints/checkpoints.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import { createArtifactStateTool } from "../../tools/artifacts/artifact-state-tool.ts";
import { contentArtifactTool } from "../../tools/artifacts/content-artifact-tool.ts";
import { fileArtifactTool } from "../../tools/artifacts/file-artifact-tool.ts";
import { createPreviewTool } from "../../tools/preview-tool.ts";
import {
  createSaveAudioTool,
  createSaveImageTool,
  createSaveVideoTool,
  type SaveMediaDeps,
} from "../../tools/save-media/save-tools.ts";
import { createAgentTool, type Delegate } from "../../tools/session/sub-agent-tool.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { ChatServiceDeps, ExtensionCatalog } from "../ports.ts";
import type { SessionFacts } from "./offers.ts";

export interface TailoredToolsDeps extends Pick<ChatServiceDeps, "artifacts"> {
  readonly repo: Pick<SessionRepo, "history">;
  readonly blobs: Pick<BlobStore, "read">;
  readonly checkpoints: Pick<Checkpoints, "capture">;
  readonly delegate: Delegate;
  readonly now: () => number;
}

/** The tools that are made for one session, as they depend on its folder or on what its person defined. */
export function tailoredTools(
  deps: TailoredToolsDeps,
  { mode }: SessionFacts,
  folder: Workspace | null,
  { agents }: ExtensionCatalog,
): AgentTool[] {
  const { artifacts, delegate, now } = deps;
  // Only a Code session shows files as artifacts, and only with a folder to read them from. A chat
  // in a folder still gets the tool that takes content, along with the preview and save tools.
  const files = mode === "code";
  return [
    createAgentTool(delegate, agents),
    files && folder ? fileArtifactTool(artifacts, folder) : contentArtifactTool(artifacts),
    createArtifactStateTool(artifacts, { files, now }),
    ...(folder ? [createPreviewTool(folder), ...saveTools(deps, folder)] : []),
  ];
}

/**
 * The three tools share one set of callbacks. The folder is fixed when they are made, while the
 * session comes with each call.
 */
function saveTools(
  { repo, blobs, checkpoints }: TailoredToolsDeps,
  folder: Workspace,
): AgentTool[] {
  const saving: SaveMediaDeps = {
    history: (sessionId) => repo.history(sessionId),
    read: (sha256) => blobs.read(sha256),
    // Captures the path in the same folder that the tools were created for. Were the two to
    // differ, the checkpoint would be of another file than the one being saved.
    checkpoint: ({ sessionId }, path) => checkpoints.capture(folder, sessionId, path),
  };
  // The creators take the same arguments, so a further kind of media needs only its creator in
  // this list.
  return [createSaveImageTool, createSaveVideoTool, createSaveAudioTool].map((create) =>
    create(folder, saving),
  );
}
