import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { isOnThisComputer, revealLabel } from "../../client/workspace-files.ts";

type OutputFileAction = "reveal" | "download";

export const outputFileActionLabels: Readonly<Record<OutputFileAction, string>> = {
  reveal: revealLabel,
  download: "Download",
};

/** How a person gets to see a file that a task made. */
export const outputFileAction = (folder: WorkspaceSummary): OutputFileAction =>
  isOnThisComputer(folder) ? "reveal" : "download";
