import { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import type { Workspace } from "../workspace.ts";
import { clipDiff, MAX_DIFF_CHARS } from "./clip-diff.ts";
import { fileDiff } from "./file-diff.ts";
import { relativePath } from "./relative-path.ts";

const UNREADABLE: readonly number[] = [RunnerErrorCode.IO, RunnerErrorCode.PathOutsideWorkspace];

export interface EarlierFile {
  /** Absolute. */
  readonly path: string;
  /** Null when there was no such file. */
  readonly before: () => Promise<string | null>;
}

/** How the files differ from what they held before, all of them or the one at the path. */
export async function sessionDiff(
  workspace: Workspace,
  files: readonly EarlierFile[],
  path: string | null,
): Promise<WorkspaceDiff> {
  let diff = "";
  for (const file of files) {
    if (diff.length >= MAX_DIFF_CHARS) break;
    const name = relativePath(workspace, file.path);
    if (path !== null && name !== path) continue;
    const after = await currentText(workspace, file.path);
    diff += await fileDiff(name, (await file.before()) ?? undefined, after);
  }
  return clipDiff(diff, null);
}

/** Undefined for a file that is gone or can't be read. */
async function currentText({ runner }: Workspace, path: string): Promise<string | undefined> {
  try {
    const { content } = await runner.call("fs.read", { path, encoding: "base64" });
    return Buffer.from(content, "base64").toString("utf8");
  } catch (error) {
    // A lost connection tells nothing about the file.
    if (error instanceof RpcError && UNREADABLE.includes(error.code)) return undefined;
    throw error;
  }
}
