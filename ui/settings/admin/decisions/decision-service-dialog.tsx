/*
 * Leads through adding a decision service in two steps, the choice of a preset and then its form,
 * or opens the form directly for a service that exists. A single piece of state, the form's
 * starting values, decides which step is shown. Saving closes the dialog.
 */
import { DECISION_SERVICE_PRESETS, type DecisionServiceConfig } from "@velmora/protocol/decisions";
import { Cloud, Server } from "lucide-react";
import { useState } from "react";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import { PickerChoice } from "../providers/picker-choice.tsx";
import {
  CUSTOM_SERVICE,
  type ServiceForm,
  serviceFormFromConfig,
  serviceFormFromPreset,
} from "./service-form.ts";
import { ServiceFormStep } from "./service-form-step.tsx";

interface DecisionServiceDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Present when editing. It also takes away the way back, as an existing service has no choice of
   * preset to return to.
   */
  existing?: DecisionServiceConfig;
}

/** Adds a decision service or edits one. Needs a new `key` at each opening. */
export function DecisionServiceDialog(props: DecisionServiceDialogProps) {
  const { open, onOpenChange, existing } = props;
  // Undefined stands for the step of choosing. The initial value is worked out at mounting alone,
  // so without a new `key` the dialog would open again with the service or preset of the last
  // time. Going back sets it to undefined, and choosing again makes a new form from the preset.
  const [form, setForm] = useState<ServiceForm | undefined>(
    () => existing && serviceFormFromConfig(existing),
  );
  // Used for adding only: "Add decision service" while choosing, then the name of the preset.
  // Editing shows the name of the service instead.
  const addTitle = form ? `Add ${form.preset.name}` : "Add decision service";
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title={existing ? `Edit ${existing.name}` : addTitle}
        description={
          form
            ? undefined
            : "Choose the service that answers. Decision models of the providers set up already need none of this."
        }
      >
        {form ? (
          <ServiceFormStep
            initial={form}
            existing={existing}
            onBack={existing ? undefined : () => setForm(undefined)}
            onSaved={() => onOpenChange(false)}
          />
        ) : (
          <div className="flex flex-col">
            {DECISION_SERVICE_PRESETS.map((preset) => (
              <PickerChoice
                key={preset.key}
                icon={preset.key === CUSTOM_SERVICE ? Server : Cloud}
                label={preset.name}
                description={preset.help}
                onClick={() => setForm(serviceFormFromPreset(preset))}
              />
            ))}
          </div>
        )}
      </Dialog>
    </DialogRoot>
  );
}
