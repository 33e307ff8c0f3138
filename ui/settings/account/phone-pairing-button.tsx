/*
 * Puts a QR button in the section header that opens the pairing dialog. The dialog's state comes
 * from useDialogState, and PhonePairing closes it through the same onOpenChange.
 */
import { QrCode } from "lucide-react";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { classNames } from "../../kit/class-names.ts";
import { Dialog, DialogRoot } from "../../kit/dialog.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { flashClass } from "../flash-class.ts";
import { PhonePairing } from "./phone-pairing.tsx";

/** Opens the code that signs the person's phone in. */
export function PhonePairingButton() {
  // The key is given to PhonePairing, so a changed key starts it afresh, without the phone paired
  // before.
  const { open, key, show, onOpenChange } = useDialogState();
  return (
    <span data-setting-row="account.phone" className={classNames("rounded-md", flashClass)}>
      <IconButton icon={QrCode} label="Pair mobile app" onClick={show} />
      <DialogRoot open={open} onOpenChange={onOpenChange}>
        <Dialog
          title="Pair mobile app"
          description="Open Velmora on your phone, choose Scan QR code and point the camera here."
          width={440}
        >
          <PhonePairing key={key} onDone={() => onOpenChange(false)} />
        </Dialog>
      </DialogRoot>
    </span>
  );
}
