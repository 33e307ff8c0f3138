import type { FileRef } from "@velmora/protocol/workspaces";

/** The places that a message can be begun in. */
export const draftKeys = {
  session: (id: string) => `session:${id}`,
  newChat: "new",
  newCode: "new:code",
  project: (id: string) => `project:${id}`,
} as const;

/** An uploaded file that waits with a draft to be sent. */
export interface DraftAttachment {
  readonly key: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly file: FileRef;
  /** How many lines a text file has. */
  readonly lines?: number | undefined;
}

interface DraftRecord {
  readonly text: string;
  readonly attachments?: readonly DraftAttachment[];
  /** When it last changed. */
  readonly at: number;
}
type Drafts = Readonly<Record<string, DraftRecord>>;

const entry = "velmora.drafts";
const longestLife = 30 * 24 * 60 * 60 * 1000;
const mostDrafts = 50;
const writeDelay = 300;

/**
 * What people began to write and didn't send, in one entry of the window's storage. All windows share
 * that entry: each holds its own changes for a moment, then lays them over what stands there.
 */
export class DraftStore {
  readonly #storage: () => Pick<Storage, "getItem" | "setItem">;
  readonly #listeners = new Set<() => void>();
  readonly #changes = new Map<string, DraftRecord>();
  #lastRead: string | null = null;
  #drafts: Drafts = {};
  #writing: ReturnType<typeof setTimeout> | undefined;

  /** Storage is asked for anew each time: merely touching it may throw where cookies are blocked. */
  constructor(storage: () => Pick<Storage, "getItem" | "setItem">) {
    this.#storage = storage;
    this.#read();
  }

  draftText(key: string): string {
    return this.#record(key)?.text ?? "";
  }

  storedDraftAttachments(key: string, now = Date.now()): readonly DraftAttachment[] {
    const record = this.#record(key);
    return (record && now - record.at < longestLife && record.attachments) || [];
  }

  setDraftText(key: string, text: string, now = Date.now()): void {
    this.#change(key, { text }, now);
  }

  storeDraftAttachments(key: string, items: readonly DraftAttachment[], now = Date.now()): void {
    const attachments = items.map(({ key, name, mime, size, file, lines }) => ({
      ...{ key, name, mime, size, file },
      ...(lines !== undefined && { lines }),
    }));
    this.#change(key, { attachments }, now);
  }

  subscribeDrafts = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  /** Another window wrote. */
  readAgain(): void {
    this.#read();
    this.#notify();
  }

  /** Writes what waits to be written, for instance because the page is being left. */
  write(now = Date.now()): void {
    clearTimeout(this.#writing);
    this.#writing = undefined;
    if (this.#changes.size === 0) return;
    this.#read();
    this.#drafts = pruned({ ...this.#drafts, ...Object.fromEntries(this.#changes) }, now);
    this.#changes.clear();
    const text = JSON.stringify(this.#drafts);
    try {
      this.#storage().setItem(entry, text);
      this.#lastRead = text;
    } catch {
      // Full or forbidden storage must not stop anybody from typing: drafts then last as long as the page.
    }
  }

  #record(key: string): DraftRecord | undefined {
    if (this.#changes.has(key)) return this.#changes.get(key);
    return Object.hasOwn(this.#drafts, key) ? this.#drafts[key] : undefined;
  }

  #change(key: string, patch: Partial<DraftRecord>, now: number): void {
    this.#changes.set(key, { text: "", ...this.#record(key), ...patch, at: now });
    this.#writing ??= setTimeout(() => this.write(), writeDelay);
    this.#notify();
  }

  #notify(): void {
    for (const listener of [...this.#listeners]) listener();
  }

  #read(): void {
    let text: string | null;
    try {
      text = this.#storage().getItem(entry);
    } catch {
      return;
    }
    if (text === this.#lastRead) return;
    this.#lastRead = text;
    this.#drafts = parsedDrafts(text);
  }
}

function parsedDrafts(text: string | null): Drafts {
  try {
    const drafts: unknown = JSON.parse(text ?? "{}");
    return typeof drafts === "object" && drafts !== null ? (drafts as Drafts) : {};
  } catch {
    return {};
  }
}

function pruned(drafts: Drafts, now: number): Drafts {
  const kept = Object.entries(drafts)
    .filter(([, draft]) => isWorthKeeping(draft, now))
    .sort(([, a], [, b]) => b.at - a.at);
  return Object.fromEntries(kept.slice(0, mostDrafts));
}

/** Other versions of the app may have written the entry, so records are looked at, not trusted. */
function isWorthKeeping(draft: Partial<DraftRecord> | null, now: number): boolean {
  if (typeof draft?.text !== "string" || typeof draft.at !== "number") return false;
  return (draft.text !== "" || !!draft.attachments?.length) && now - draft.at < longestLife;
}

export const drafts = new DraftStore(() => localStorage);

if (typeof window !== "undefined") {
  addEventListener("pagehide", () => drafts.write());
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "hidden") drafts.write();
  });
  addEventListener("storage", ({ key }) => {
    if (key === entry) drafts.readAgain();
  });
}
