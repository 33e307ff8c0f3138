/*
 * Offers a voice for models that speak and a length for models that list durations. Each field
 * shows the model's usual value as a hint only while no override for it is stored, and changes go
 * to the dialog's form.
 */
import type { AudioCapabilities } from "@velmora/protocol/images";
import type { TuningFieldsProps } from "./media-tuning-dialog.tsx";
import { TuningChoice } from "./tuning-choice.tsx";
import { TuningNumber, tuningGridClass } from "./tuning-number.tsx";

interface SoundTuningFieldsProps extends TuningFieldsProps {
  audio: AudioCapabilities;
}

export function SoundTuningFields(props: SoundTuningFieldsProps) {
  const { audio, stored, form, onChange, errors } = props;
  const { kinds, voices, defaultVoice, durations, defaultSeconds } = audio;
  // Speech among several kinds is enough, so a model for speech and music can show both fields.
  const speaks = kinds.includes("speech");
  // Without this, a model with neither field would leave an empty grid in the dialog.
  if (!speaks && !durations) return null;
  // Prefers the voice's name and falls back to its id when the list is absent or lacks it. With no
  // default voice it stays undefined, and the field says just "Automatic".
  const usualVoice = voices?.find(({ id }) => id === defaultVoice)?.name ?? defaultVoice;
  return (
    <div className={tuningGridClass}>
      {speaks && (
        <TuningChoice
          label="Voice"
          description="The voice used when a request names none."
          choices={voices?.map(({ id, name, description }) => ({
            value: id,
            label: description ? `${name} · ${description}` : name,
          }))}
          own={stored.audio?.voice === undefined ? usualVoice : undefined}
          maxLength={200}
          value={form.voice}
          onChange={(voice) => onChange({ voice })}
        />
      )}
      {durations && (
        <TuningNumber
          label="Length in seconds"
          description="For music and sound effects. Speech is as long as its words."
          own={
            stored.audio?.seconds === undefined && defaultSeconds
              ? `${defaultSeconds} (its usual)`
              : undefined
          }
          value={form.soundSeconds}
          onChange={(soundSeconds) => onChange({ soundSeconds })}
          error={errors.soundSeconds}
        />
      )}
    </div>
  );
}
