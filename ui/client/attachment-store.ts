import type { FileRef } from "@velmora/protocol/workspaces";
import { blobUrl } from "./blob-url.ts";
import { type DraftStore, drafts } from "./draft-store.ts";
import { isInlineImageMime } from "./file-types.ts";

/** A file in a message box. */
export interface ComposerAttachment {
  readonly key: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly status: "uploading" | "ready" | "error";
  /** Where its picture can be seen: the local file at first, then what the server stored. */
  readonly preview?: string | undefined;
  readonly lines?: number | undefined;
  readonly error?: string | undefined;
  readonly file?: FileRef | undefined;
}

type Items = readonly ComposerAttachment[];

/**
 * The files of one message box. It outlives the box while something is uploaded, so that a file that was
 * dropped before a switch of conversations is there on coming back.
 */
export class AttachmentStore {
  readonly #storedKey: string | null;
  readonly #drafts: DraftStore;
  readonly #listeners = new Set<() => void>();
  #items: Items = [];
  #movedTo: AttachmentStore | null = null;

  constructor(storedKey: string | null = null, draftStore = drafts) {
    this.#storedKey = storedKey;
    this.#drafts = draftStore;
    if (storedKey) {
      this.#items = draftStore.storedDraftAttachments(storedKey).map((attachment) => ({
        ...attachment,
        status: "ready",
        preview: storedPreview(attachment),
      }));
    }
  }

  get items(): Items {
    return this.#items;
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    // A box that was hidden and comes back shares this store with every other box of the same draft.
    if (this.#storedKey) stores.set(this.#storedKey, this);
    return () => {
      this.#listeners.delete(listener);
      this.#releaseIfUnused();
    };
  };

  update(change: (items: Items) => Items): void {
    if (this.#movedTo) {
      this.#movedTo.update(change);
      return;
    }
    const before = this.#items;
    const after = change(before);
    if (after === before) return;
    const shown = new Set(after.map(({ preview }) => preview));
    for (const { preview } of before) if (!shown.has(preview)) revoke(preview);
    this.#items = after;
    if (this.#storedKey) {
      const uploaded = after.flatMap(({ file, ...item }) => (file ? [{ ...item, file }] : []));
      this.#drafts.storeDraftAttachments(this.#storedKey, uploaded);
    }
    for (const listener of [...this.#listeners]) listener();
    this.#releaseIfUnused();
  }

  updateItem(key: string, patch: Partial<ComposerAttachment>): void {
    this.update((items) =>
      items.some((item) => item.key === key)
        ? items.map((item) => (item.key === key ? { ...item, ...patch } : item))
        : items,
    );
  }

  /** Hands everything over, also what is still being uploaded. */
  moveInto(target: AttachmentStore): void {
    const moved = this.#items;
    if (moved.length === 0) return;
    this.#items = [];
    this.#movedTo = target;
    target.update((items) => [...items, ...moved]);
  }

  #releaseIfUnused(): void {
    const isUploading = this.#items.some(({ status }) => status === "uploading");
    if (this.#listeners.size > 0 || isUploading) return;
    if (this.#storedKey && stores.get(this.#storedKey) === this) stores.delete(this.#storedKey);
    this.#items = this.#items.map((item) => {
      if (!item.preview?.startsWith("blob:")) return item;
      revoke(item.preview);
      return { ...item, preview: item.file && storedPreview({ ...item, file: item.file }) };
    });
  }
}

const stores = new Map<string, AttachmentStore>();

/** The one store of a stored draft. */
export function attachmentStore(storedKey: string): AttachmentStore {
  const store = stores.get(storedKey) ?? new AttachmentStore(storedKey);
  stores.set(storedKey, store);
  return store;
}

export function storedPreview({ mime, file }: { mime: string; file: FileRef }): string | undefined {
  return isInlineImageMime(mime) ? blobUrl(file.blob) : undefined;
}

function revoke(preview: string | undefined): void {
  if (preview?.startsWith("blob:")) URL.revokeObjectURL(preview);
}
