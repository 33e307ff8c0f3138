/*
 * Runs the dialog that adds or edits a provider, switching between three views: the picker, a
 * sign-in or share step, and the form. A chosen step wins over a form, and with neither set the
 * picker shows. Picking and going back just change these two states, while a finished step or form
 * goes through `saved`, which closes the dialog and passes the provider on.
 */
import { PROVIDER_LABELS } from "@velmora/protocol/models";
import type { DetectedProvider } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { useState } from "react";
import { useSettings } from "../../../client/settings-queries.ts";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import { ChatGptPlanSetup } from "../../plans/chatgpt-plan-setup.tsx";
import { ClaudePlanStep } from "../../plans/claude-plan-step.tsx";
import { CopilotSetup } from "../../plans/copilot-setup.tsx";
import {
  detectedForm,
  formFromConfig,
  type ProviderForm,
  providerFormLabel,
} from "./provider-form.ts";
import { ProviderFormStep } from "./provider-form-step.tsx";
import { ProviderPicker, type ProviderStep } from "./provider-picker.tsx";
import { RedeemShareCode } from "./shares/redeem-share-code.tsx";

export interface ProviderDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  existing?: ProviderConfig;
  detected?: DetectedProvider;
  onSaved?: (provider: ProviderConfig) => void;
}

/**
 * Rendered through one shared `Step`, so each must accept `onBack` and `onAdded`.
 */
const steps = {
  chatgpt: ChatGptPlanSetup,
  copilot: CopilotSetup,
  "claude-code": ClaudePlanStep,
  shared: RedeemShareCode,
};

/** Adds a provider or edits one. Needs a new `key` at each opening. */
export function ProviderDialog(props: ProviderDialogProps) {
  const { open, onOpenChange, existing, detected, onSaved } = props;
  const { settings } = useSettings();
  // Empty until the settings have loaded.
  const taken = new Set(settings?.providers.map(({ id }) => id));
  // The initializer runs once per mount, so a later change of `existing` or `detected` would not
  // reach the form; hence the new `key`. `existing` wins over `detected`, and with neither the
  // form stays undefined and the picker opens.
  const [form, setForm] = useState<ProviderForm | undefined>(() => {
    if (existing) return formFromConfig(existing);
    return detected && detectedForm(detected, taken);
  });
  const [step, setStep] = useState<ProviderStep>();
  const Step = step && steps[step];
  const saved = (provider: ProviderConfig) => {
    onOpenChange(false);
    onSaved?.(provider);
  };
  // Follows the view: a preset's or type's name for a form, the type's label for a step, and plain
  // "Add provider" on the picker.
  const adding = form ? providerFormLabel(form) : step ? PROVIDER_LABELS[step] : "provider";

  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title={existing ? `Edit ${existing.name}` : `Add ${adding}`}
        description={form || step ? undefined : "Choose where your models run."}
      >
        {Step ? (
          <Step onBack={() => setStep(undefined)} onAdded={saved} />
        ) : form ? (
          <ProviderFormStep
            initial={form}
            existing={existing}
            taken={taken}
            onBack={existing || detected ? undefined : () => setForm(undefined)}
            onSaved={saved}
          />
        ) : (
          <ProviderPicker taken={taken} onPick={setForm} onStep={setStep} />
        )}
      </Dialog>
    </DialogRoot>
  );
}
