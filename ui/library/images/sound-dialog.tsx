/*
 * Plays one sound in a dialog, with its details and the shared footer. The parent decides what is
 * open by passing a sound or undefined, and the dialog asks to be closed through onClose.
 */
import type { GeneratedImage } from "@velmora/protocol/images";
import { useState } from "react";
import { formatDate } from "../../client/time-format.ts";
import { SoundDetails } from "../../conversation/media/sound/sound-details.tsx";
import { soundFileName } from "../../conversation/media/sound/sound-file-name.ts";
import { kindOfSound, soundKindText } from "../../conversation/media/sound/sound-kinds.ts";
import { SoundPlayer } from "../../conversation/media/sound/sound-player.tsx";
import { Dialog, DialogRoot } from "../../kit/dialog.tsx";
import { ItemFooter } from "./item-footer.tsx";

interface Props {
  /** Undefined for none. */
  sound: GeneratedImage | undefined;
  /**
   * Called when the dialog is dismissed, and also when the footer's link leads to the
   * conversation.
   */
  onClose: () => void;
}

export function SoundDialog({ sound, onClose }: Props) {
  // It still shows while the dialog closes.
  const [last, setLast] = useState(sound);
  // Setting state while rendering makes React render again at once with the new sound, without an
  // effect. The comparison ends this after one round.
  if (sound && sound !== last) setLast(sound);
  // Null-like only before the first sound was opened, and then no dialog is built at all.
  const shown = sound ?? last;
  return (
    <DialogRoot open={sound !== undefined} onOpenChange={(open) => !open && onClose()}>
      {shown && (
        <Dialog title={soundKindText(kindOfSound(shown))} width={560}>
          <div className="flex flex-col gap-5">
            <SoundPlayer key={shown.blob} sound={shown} size="lg" />
            <SoundDetails sound={shown} />
            <div className="flex flex-col gap-3">
              <p className="text-muted">Made {formatDate(shown.createdAt)}</p>
              <ItemFooter item={shown} fileName={soundFileName(shown)} onLeave={onClose} />
            </div>
          </div>
        </Dialog>
      )}
    </DialogRoot>
  );
}
