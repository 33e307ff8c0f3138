/*
 * Picks how a made file is reached, from its name and its folder. A name with a view kind other
 * than "other" is previewed wherever the folder is; only the rest depend on the computer.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { fileViewKind } from "../../client/file-view-kind.ts";
import { isOnThisComputer, revealLabel } from "../../client/workspace-files.ts";

type OutputFileAction = "preview" | "reveal" | "download";

/**
 * The Record type makes a new action fail to compile until it has a label here.
 */
export const outputFileActionLabels: Readonly<Record<OutputFileAction, string>> = {
  preview: "Open",
  reveal: revealLabel,
  download: "Download",
};

/** How a person gets to see a file that a task made. */
export function outputFileAction(folder: WorkspaceSummary, name: string): OutputFileAction {
  if (fileViewKind(name) !== "other") return "preview";
  return isOnThisComputer(folder) ? "reveal" : "download";
}
