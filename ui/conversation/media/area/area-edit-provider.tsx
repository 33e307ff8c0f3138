/*
 * Offers the pictures below it a way to open the area editor, and renders that editor beside them.
 * Calling open stores the picture and shows the dialog; submitting queues the edit for the session
 * and then calls onSent.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { type ReactNode, useMemo, useState } from "react";
import { blobUrl } from "../../../client/blob-url.ts";
import { shortPrompt } from "../short-prompt.ts";
import { AreaEditContext } from "./area-edit-context.ts";
import { AreaEditOverlay } from "./area-edit-overlay.tsx";
import { queueAreaEdit } from "./queue-area-edit.ts";

interface Props {
  sessionId: string;
  onSent?: () => void;
  children: ReactNode;
}

/** Lets the pictures of a conversation be changed in one area. */
export function AreaEditProvider({ sessionId, onSent, children }: Props) {
  // The last picture stays, so that the editor can close over it.
  const [image, setImage] = useState<GeneratedImageMeta | null>(null);
  const [open, setOpen] = useState(false);
  // The same object for the provider's whole life, so a change of its state doesn't render the
  // context's readers again. The state setters are stable, hence no dependencies.
  const edit = useMemo(
    () => ({
      open: (next: GeneratedImageMeta) => {
        setImage(next);
        setOpen(true);
      },
    }),
    [],
  );
  return (
    <AreaEditContext value={edit}>
      {children}
      {image && (
        <AreaEditOverlay
          open={open}
          onClose={() => setOpen(false)}
          src={blobUrl(image.blob)}
          alt={shortPrompt(image.prompt) || "The image to change"}
          onSubmit={async (instruction, mask) => {
            // Awaited so that a failure reaches the dialog, which then stays open, and onSent is
            // skipped.
            await queueAreaEdit(sessionId, image, instruction, mask);
            onSent?.();
          }}
        />
      )}
    </AreaEditContext>
  );
}
