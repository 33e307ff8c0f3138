/*
 * Leads through sharing a provider in two steps within one dialog: first the form, then the code
 * it produced. The description belongs to the first step and goes away with it.
 */
import type { ProviderConfig } from "@velmora/protocol/settings";
import { useState } from "react";
import { Dialog, DialogRoot } from "../../../../kit/dialog.tsx";
import { ShareCode } from "./share-code.tsx";
import { ShareFormStep } from "./share-form-step.tsx";

interface ShareProviderDialogProps {
  config: ProviderConfig;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Lends a provider to somebody with another Velmora. Needs a new `key` at each opening. */
export function ShareProviderDialog({ config, open, onOpenChange }: ShareProviderDialogProps) {
  // Undefined while the form is showing. Nothing here sets it back, so without a new key at the
  // next opening the dialog would show the old code again.
  const [made, setMade] = useState<{ code: string; codeExpiresAt: number; label: string }>();
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title={`Share ${config.name}`}
        description={
          made
            ? undefined
            : "Someone redeems the code in their Velmora and can use these models. Your key stays here: their requests run on this Velmora, and you can end it any time."
        }
      >
        {made ? <ShareCode {...made} /> : <ShareFormStep config={config} onMade={setMade} />}
      </Dialog>
    </DialogRoot>
  );
}
