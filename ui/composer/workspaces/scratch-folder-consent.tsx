/*
 * Shows one modal dialog while questions about making folders wait, and gives the person's answer
 * to each of them. The waiting list comes from the scratchQuestions store. The component keeps no
 * state of its own, so the dialog is there exactly as long as that list isn't empty.
 */
import { Info } from "lucide-react";
import { scratchQuestions } from "../../client/scratch-consent.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { Icon } from "../../kit/icon.tsx";

/** Asks before a server may make folders on this computer. One answer holds for all who wait. */
export function ScratchFolderConsent() {
  const waiting = scratchQuestions.useWaiting();
  if (waiting.length === 0) return null;
  const answerAll = (allowed: boolean) => {
    // Cancel and closing the dialog both come here with false, so nobody who asked is left without
    // an answer. With three waiting, one click calls three answer functions.
    for (const { answer } of waiting) answer(allowed);
  };
  return (
    <DialogRoot open onOpenChange={(open) => !open && answerAll(false)}>
      <Dialog
        title="Make folders on this computer?"
        description="Sessions you start without a folder get a new, empty one on this computer. Velmora's agent works in it as you: it can read, write and run commands there."
      >
        <p className="flex items-center gap-2 text-muted">
          <Icon icon={Info} />
          You can turn this off again in Settings › System.
        </p>
        <DialogFooter>
          <Button onClick={() => answerAll(false)}>Cancel</Button>
          <Button variant="primary" autoFocus onClick={() => answerAll(true)}>
            Allow
          </Button>
        </DialogFooter>
      </Dialog>
    </DialogRoot>
  );
}
