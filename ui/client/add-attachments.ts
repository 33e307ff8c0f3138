/*
 * Takes files from the person to the server. Each enters the store at once as an item, then upload
 * and line count run on their own and patch that item by its key. If the item is gone by then, the
 * patch changes nothing.
 */
import type { FileRef } from "@velmora/protocol/workspaces";
import type { AttachmentStore, ComposerAttachment } from "./attachment-store.ts";
import { describeError } from "./describe-error.ts";
import { guessMime, isInlineImageMime, isTextMime } from "./file-types.ts";
import { newId } from "./new-id.ts";

const largestFile = 32 * 1024 * 1024;
const largestCountedText = 2_000_000;

type Upload = (file: File, mime: string) => Promise<FileRef>;

/** Puts files into a message box and uploads them side by side. */
export async function addAttachments(
  store: AttachmentStore,
  files: readonly File[],
  upload: Upload,
): Promise<void> {
  // Each call adds its item before its first await, so items keep the order of `files`. Failed
  // uploads are caught inside, so one doesn't reject the rest.
  await Promise.all(files.map((file) => addAttachment(store, file, upload)));
}

async function addAttachment(store: AttachmentStore, file: File, upload: Upload): Promise<void> {
  const mime = guessMime(file);
  const item: ComposerAttachment = {
    key: newId(),
    name: file.name || "Pasted file",
    mime,
    size: file.size,
    status: "uploading",
    preview: isInlineImageMime(mime) ? URL.createObjectURL(file) : undefined,
  };
  // Exactly 32 MB still passes. A larger file is listed with its reason but never uploaded.
  if (file.size > largestFile) {
    const refused = { ...item, status: "error", error: "Larger than 32 MB" } as const;
    store.update((items) => [...items, refused]);
    return;
  }
  store.update((items) => [...items, item]);
  // Not awaited: the count patches only `lines`, so it may finish before or after the upload.
  if (isTextMime(mime) && file.size < largestCountedText) void countLines(store, item.key, file);
  try {
    store.updateItem(item.key, { status: "ready", file: await upload(file, mime) });
  } catch (error) {
    store.updateItem(item.key, { status: "error", error: describeError(error).message });
  }
}

async function countLines(store: AttachmentStore, key: string, file: File): Promise<void> {
  // A file that can't be read fails its upload too, which tells the person.
  const text = await file.text().catch(() => null);
  if (text !== null) store.updateItem(key, { lines: text.split("\n").length });
}
