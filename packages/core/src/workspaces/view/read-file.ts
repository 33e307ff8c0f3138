/*
 * Reads one file of a workspace through its runner, either as text up to a limit of lines or as
 * base64 bytes for handing out whole. Text that was cut short is marked as such, while bytes that
 * would be cut are refused with a `FileBytesError`.
 */
import type { WorkspaceFile } from "@velmora/protocol/workspace-view";
import { extensionOf } from "../../fs/path-ops.ts";
import type { Workspace } from "../workspace.ts";

const MAX_FILE_LINES = 5_000;
const MAX_FILE_BYTES = 16 * 1024 * 1024;

/** The types of pictures that windows show; everything else is only downloaded. */
const INLINE_MIME: ReadonlyMap<string, string> = new Map([
  ["png", "image/png"],
  ["jpg", "image/jpeg"],
  ["jpeg", "image/jpeg"],
  ["gif", "image/gif"],
  ["webp", "image/webp"],
  ["avif", "image/avif"],
]);

export interface FileBytes {
  readonly dataBase64: string;
  readonly mime: string;
  readonly size: number;
}

/** A file can't be handed out whole. The message is a sentence for people. */
export class FileBytesError extends Error {
  override readonly name = "FileBytesError";
}

export async function readFile({ runner }: Workspace, path: string): Promise<WorkspaceFile> {
  const { content, binary, truncated, size } = await runner.call("fs.read", {
    path,
    limit: MAX_FILE_LINES,
  });
  return { path, content: binary ? null : content, truncated, size };
}

export async function fileBytes({ runner }: Workspace, path: string): Promise<FileBytes> {
  const found = await runner.call("fs.stat", { path });
  if (found.type !== "file") throw new FileBytesError(`${path} isn’t a file.`);
  const tooLarge = `${path} is larger than 16 MB; open it from its folder instead.`;
  // Asked of `fs.stat` first, so that a file known to be too large isn't read at all. Exactly 16
  // MiB still passes.
  if (found.size > MAX_FILE_BYTES) throw new FileBytesError(tooLarge);
  const { content, truncated, size } = await runner.call("fs.read", {
    path,
    encoding: "base64",
    limit: MAX_FILE_BYTES,
  });
  // It has grown since.
  if (truncated) throw new FileBytesError(tooLarge);
  // The extension decides, not the content: `svg` isn't in the map, so it gets the generic type.
  const mime = INLINE_MIME.get(extensionOf(path)) ?? "application/octet-stream";
  return { dataBase64: content, mime, size };
}
