import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { toast } from "sonner";
import { downloadBlob } from "./download-blob.ts";
import { desktopBridge, isMac } from "./platform.ts";
import { rpcClient } from "./rpc-client.ts";
import { toastError } from "./toast-error.ts";
import { workspaceEnvironmentHere } from "./workspace-environment.ts";

export interface WorkspaceFileName {
  readonly name: string;
  /** Below the folder's root, with slashes. */
  readonly path: string;
}

export const revealLabel = isMac ? "Show in Finder" : "Show in folder";

/** Whether the desktop app can show the folder's files where the person keeps their own. */
export const isOnThisComputer = (folder: WorkspaceSummary): boolean =>
  desktopBridge !== undefined && workspaceEnvironmentHere(folder) === "local";

/** A file's path as its own computer writes it. */
export function absolutePath({ root }: Pick<WorkspaceSummary, "root">, path: string): string {
  const separator = root.includes("\\") ? "\\" : "/";
  return [root, ...path.split("/")].join(separator);
}

/** Shows a file in this computer's file manager. */
export async function revealWorkspaceFile(
  folder: WorkspaceSummary,
  { name, path }: WorkspaceFileName,
): Promise<void> {
  if (!(await desktopBridge?.files.reveal(absolutePath(folder, path))))
    toast.error(`${name} isn’t in a folder you opened on this computer.`);
}

/** Gives the person a file of a folder: in the file manager where it is at hand, else as a download. */
export async function downloadWorkspaceFile(
  folder: WorkspaceSummary,
  file: WorkspaceFileName,
): Promise<void> {
  try {
    if (isOnThisComputer(folder)) return await revealWorkspaceFile(folder, file);
    const request = { workspaceId: folder.id, path: file.path };
    const { mime, dataBase64 } = await rpcClient.call("workspaces.fileBytes", request);
    const bytes = Uint8Array.from(atob(dataBase64), (letter) => letter.charCodeAt(0));
    downloadBlob(file.name, new Blob([bytes], { type: mime }));
  } catch (error) {
    toastError(error);
  }
}
