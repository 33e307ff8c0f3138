import type { DetectedProvider } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { useState } from "react";
import { useSettings } from "../../../client/settings-queries.ts";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import {
  detectedForm,
  formFromConfig,
  type ProviderForm,
  providerFormLabel,
} from "./provider-form.ts";
import { ProviderFormStep } from "./provider-form-step.tsx";
import { ProviderPicker } from "./provider-picker.tsx";

export interface ProviderDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  existing?: ProviderConfig;
  detected?: DetectedProvider;
  onSaved?: (provider: ProviderConfig) => void;
}

/** Adds a provider or edits one. Needs a new `key` at each opening. */
export function ProviderDialog(props: ProviderDialogProps) {
  const { open, onOpenChange, existing, detected, onSaved } = props;
  const { settings } = useSettings();
  const taken = new Set(settings?.providers.map(({ id }) => id));
  const [form, setForm] = useState<ProviderForm | undefined>(() => {
    if (existing) return formFromConfig(existing);
    return detected && detectedForm(detected, taken);
  });
  const saved = (provider: ProviderConfig) => {
    onOpenChange(false);
    onSaved?.(provider);
  };
  const addTitle = form ? `Add ${providerFormLabel(form)}` : "Add provider";

  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title={existing ? `Edit ${existing.name}` : addTitle}
        description={form ? undefined : "Choose where your models run."}
      >
        {form ? (
          <ProviderFormStep
            initial={form}
            existing={existing}
            taken={taken}
            onBack={existing || detected ? undefined : () => setForm(undefined)}
            onSaved={saved}
          />
        ) : (
          <ProviderPicker taken={taken} onPick={setForm} />
        )}
      </Dialog>
    </DialogRoot>
  );
}
