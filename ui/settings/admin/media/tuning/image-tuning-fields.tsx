/*
 * Offers steps, guidance, sampler and scheduler as form fields. Each one takes its value from the
 * shared form, reports a change as a part with that one field, and shows the model's own default
 * where it is known.
 */
import type { ImageTuning } from "@velmora/protocol/images";
import type { TuningFieldsProps } from "./media-tuning-dialog.tsx";
import { choicesOf, TuningChoice } from "./tuning-choice.tsx";
import { TuningNumber, tuningGridClass } from "./tuning-number.tsx";

export function ImageTuningFields(props: TuningFieldsProps) {
  const { model, stored, form, onChange, errors } = props;
  // Where the model lists no samplers or schedulers, the choice becomes a free text field.
  const { defaults, samplers, schedulers } = model.capabilities;
  /** An override stands in the listed defaults too, so what was found is unknown under it. */
  const ownOf = (field: keyof ImageTuning) => {
    const value = defaults?.[field];
    // The tests are for undefined, so a default of 0 still shows as "0". With 20 steps listed and
    // none stored, the field gets "20"; with 30 stored, it gets no hint.
    return stored.tuning?.[field] === undefined && value !== undefined ? String(value) : undefined;
  };
  return (
    <div className={tuningGridClass}>
      <TuningNumber
        isWhole
        label="Steps"
        own={ownOf("steps")}
        value={form.steps}
        onChange={(steps) => onChange({ steps })}
        error={errors.steps}
      />
      <TuningNumber
        label="Guidance"
        own={ownOf("guidance")}
        value={form.guidance}
        onChange={(guidance) => onChange({ guidance })}
        error={errors.guidance}
      />
      <TuningChoice
        label="Sampler"
        choices={choicesOf(samplers)}
        own={ownOf("sampler")}
        maxLength={100}
        value={form.sampler}
        onChange={(sampler) => onChange({ sampler })}
      />
      <TuningChoice
        label="Scheduler"
        choices={choicesOf(schedulers)}
        own={ownOf("scheduler")}
        maxLength={100}
        value={form.scheduler}
        onChange={(scheduler) => onChange({ scheduler })}
      />
    </div>
  );
}
