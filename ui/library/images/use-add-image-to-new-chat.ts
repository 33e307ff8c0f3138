/*
 * Puts a picture among the attachments of the new chat's draft, then goes to the page where that
 * draft is written.
 */
import { useNavigate } from "@tanstack/react-router";
import type { GeneratedImage } from "@velmora/protocol/images";
import { toast } from "sonner";
import { attachmentStore } from "../../client/attachment-store.ts";
import { draftKeys } from "../../client/draft-store.ts";
import { attachmentsOfParts, storedSize } from "../../client/message-attachments.ts";
import { useStoredDraftKey } from "../../client/use-draft-account.ts";

/** Begins a chat with a picture, besides what its message box already holds. */
export function useAddImageToNewChat(): (image: GeneratedImage) => Promise<void> {
  const draftKey = useStoredDraftKey(draftKeys.newChat);
  const navigate = useNavigate();
  return async ({ blob, mime }) => {
    // Returns without throwing, so a caller that awaits this goes on as after a success.
    if (!draftKey) {
      toast.error("Still signing you in. Try again in a moment.");
      return;
    }
    const store = attachmentStore(draftKey);
    // A picture that is already attached isn't added twice, but the page still opens.
    if (!store.items.some(({ file }) => file?.blob === blob)) {
      // An unknown size counts as 0. It goes on both the attachment and its file.
      const size = (await storedSize(blob)) ?? 0;
      const added = attachmentsOfParts([{ type: "image", blob, mime }]).map((item) => ({
        ...item,
        size,
        file: item.file && { ...item.file, size },
      }));
      store.update((items) => [...items, ...added]);
    }
    await navigate({ to: "/" });
  };
}
