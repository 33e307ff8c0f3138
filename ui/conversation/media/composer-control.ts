import { createContext, type RefObject, useLayoutEffect, useMemo, useRef } from "react";
import type { Attachments } from "../../client/use-attachments.ts";
import type { ComposerHandle } from "../outbox/composer-handle.ts";

/** How a card hands what it shows to the message box of the page around it. */
export interface ComposerControl {
  /** A stored picture, once. */
  attach(image: { readonly blob: string; readonly mime: string }): void;
  focus(): void;
  /** Only where the message box can upload files. */
  readonly addFile?: (file: File) => void;
}

/** Null where there is no message box. */
export const ComposerControlContext = createContext<ComposerControl | null>(null);

/** Stays the same while files come and go, so that no card is drawn again for them. */
export function useComposerControl(
  attachments: Attachments,
  composer: RefObject<Pick<ComposerHandle, "focus"> | null>,
): ComposerControl {
  const latest = useRef(attachments);
  useLayoutEffect(() => {
    latest.current = attachments;
  });
  return useMemo(
    () => ({
      attach: ({ blob, mime }) => {
        const { items, restore } = latest.current;
        if (items.some(({ file }) => file?.blob === blob)) return;
        restore([{ type: "image", blob, mime }]);
      },
      focus: () => composer.current?.focus(),
      addFile: (file) => latest.current.add([file]),
    }),
    [composer],
  );
}
