/*
 * Shows the news of one or more versions in a dialog, the newest named in the title and laid out
 * first. The notes must come newest first, since the first one is taken for the title. The caller
 * holds the open state and learns of changes through onOpenChange; versions beyond the limit are
 * only counted, with a pointer to the changelog.
 */
import { APP } from "@velmora/protocol/app";
import { ExternalLink } from "lucide-react";
import { useRef } from "react";
import { openExternal } from "../../client/open-external.ts";
import { pluralCount } from "../../client/plural-count.ts";
import { Badge } from "../../kit/badge.tsx";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import type { ReleaseNote } from "./release-notes.ts";
import { ReleaseNotesSection } from "./release-notes-section.tsx";

export const whatsNewTitleId = "whats-new-title";

/**
 * Includes the newest version, so at most seven earlier ones are laid out.
 */
const SHOWN_MAX = 8;

export interface WhatsNewDialogProps {
  notes: readonly ReleaseNote[];
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** A click beside the dialog doesn't close it: nobody asked for it to open. */
  keepOpen?: boolean;
}

export function WhatsNewDialog({
  notes,
  open,
  onOpenChange,
  keepOpen = false,
}: WhatsNewDialogProps) {
  // Gets the focus when the dialog opens; tabIndex -1 lets the span take it without becoming a tab
  // stop.
  const title = useRef<HTMLSpanElement>(null);
  const [newest, ...earlier] = notes.slice(0, SHOWN_MAX);
  // Without notes there is nothing to put in the title, so nothing renders even if open is true.
  // Hooks have to stay above this return, as React needs the same ones on each render.
  if (!newest) return null;
  // With 10 notes, newest takes one and earlier seven, so left is 10 - 7 - 1 = 2. With eight or
  // fewer it is 0 and the closing line is left out.
  const left = notes.length - earlier.length - 1;
  // Looks only at the versions laid out: media in a ninth one doesn't widen the dialog from 600 to
  // 720.
  const hasMedia = [newest, ...earlier].some(({ highlights }) => highlights.some((h) => h.media));

  return (
    <DialogRoot open={open} onOpenChange={onOpenChange} disablePointerDismissal={keepOpen}>
      <Dialog
        width={hasMedia ? 720 : 600}
        initialFocus={title}
        title={
          <span
            ref={title}
            id={whatsNewTitleId}
            tabIndex={-1}
            className="flex items-center gap-2 outline-none"
          >
            What’s new in Velmora <Badge>{newest.version}</Badge>
          </span>
        }
        description={newest.intro}
      >
        <div className="flex flex-col gap-6">
          <ReleaseNotesSection notes={newest} latest />
          {earlier.length > 0 && (
            <h3 className="text-sm text-muted">Also new since your last update</h3>
          )}
          {earlier.map((note) => (
            <ReleaseNotesSection key={note.version} notes={note} latest={false} />
          ))}
          {left > 0 && (
            <p className="text-sm text-muted">
              And {pluralCount(left, "earlier version")}: the full changelog has{" "}
              {left === 1 ? "it" : "them"}.
            </p>
          )}
        </div>
        <DialogFooter className="sticky -bottom-6 -mx-6 -mb-6 justify-between border-t bg-surface-popover px-6 py-4">
          <Button
            variant="ghost"
            trailingIcon={ExternalLink}
            onClick={() => openExternal(APP.changelog)}
          >
            Full changelog
          </Button>
          <DialogClose render={<Button variant="primary">Got it</Button>} />
        </DialogFooter>
      </Dialog>
    </DialogRoot>
  );
}
