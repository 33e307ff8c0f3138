import { type Part, QUOTE_MAX_COUNT } from "@velmora/protocol/messages";
import { useLayoutEffect, useMemo, useState, useSyncExternalStore } from "react";
import { addAttachments } from "./add-attachments.ts";
import { AttachmentStore, attachmentStore, type ComposerAttachment } from "./attachment-store.ts";
import {
  attachedParts,
  attachmentsOfParts,
  quotesOfParts,
  storedSize,
  withQuote,
} from "./message-attachments.ts";
import { uploadFile } from "./upload-file.ts";
import { useStoredDraftKey } from "./use-draft-account.ts";

/** The files and quoted passages of a message box. */
export interface Attachments {
  readonly items: readonly ComposerAttachment[];
  readonly uploading: boolean;
  readonly quotes: readonly string[];
  /** What the message carries besides its text; files that aren't uploaded yet are left out. */
  readonly parts: Part[];
  add(files: Iterable<File>): void;
  remove(key: string): void;
  clear(): void;
  addQuote(text: string): void;
  removeQuote(index: number): void;
  /** Takes over what a sent message carries, to edit it. */
  restore(parts: readonly Part[]): void;
}

/** `sessionId` is given for a conversation that lives on another server, which then gets the files. */
export function useAttachments(draftKey: string | null, sessionId?: string | null): Attachments {
  const storedKey = useStoredDraftKey(draftKey);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another place has other files
  const ownStore = useMemo(() => new AttachmentStore(), [draftKey]);
  const store = storedKey ? attachmentStore(storedKey) : ownStore;
  const items = useSyncExternalStore(store.subscribe, () => store.items);
  const [quotes, setQuotes] = useState<readonly string[]>([]);

  useLayoutEffect(() => {
    if (store !== ownStore) ownStore.moveInto(store);
  }, [store, ownStore]);

  const actions = useMemo(
    () => ({
      add: (files: Iterable<File>) => {
        const upload = (file: File, mime: string) => uploadFile(file, mime, sessionId ?? undefined);
        void addAttachments(store, [...files], upload);
      },
      remove: (key: string) => store.update((all) => all.filter((item) => item.key !== key)),
      clear: () => {
        store.update(() => []);
        setQuotes([]);
      },
      addQuote: (text: string) => setQuotes((all) => withQuote(all, text)),
      removeQuote: (index: number) => setQuotes((all) => all.toSpliced(index, 1)),
      restore: (parts: readonly Part[]) => {
        setQuotes((all) =>
          [...new Set([...all, ...quotesOfParts(parts)])].slice(0, QUOTE_MAX_COUNT),
        );
        const restored = attachmentsOfParts(parts);
        store.update((all) => [...all, ...restored]);
        for (const { key, file } of restored) {
          void storedSize(file?.blob ?? "").then((size) => {
            if (size !== null) store.updateItem(key, { size });
          });
        }
      },
    }),
    [store, sessionId],
  );

  return {
    ...actions,
    items,
    quotes,
    uploading: items.some(({ status }) => status === "uploading"),
    parts: attachedParts(quotes, items),
  };
}
