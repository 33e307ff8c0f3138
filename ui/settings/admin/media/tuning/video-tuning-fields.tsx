/*
 * Lays out the settings of a video model in a grid, showing frame rate and resolution only where
 * the model's capabilities mention them. Values and errors come from the form above, and each
 * change goes back as a patch holding a single field.
 */
import type { VideoCapabilities } from "@velmora/protocol/images";
import type { TuningFieldsProps } from "./media-tuning-dialog.tsx";
import { choicesOf, TuningChoice } from "./tuning-choice.tsx";
import { TuningNumber, tuningGridClass } from "./tuning-number.tsx";

interface VideoTuningFieldsProps extends TuningFieldsProps {
  video: VideoCapabilities;
}

export function VideoTuningFields(props: VideoTuningFieldsProps) {
  const { video, stored, form, onChange, errors } = props;
  const { defaultSeconds, defaultFps, fps, resolutions, fixedLength = false } = video;
  // Hints go by what is stored, not by what is typed. With a default of 5 and nothing stored the
  // empty box reads "5 (its usual)"; with seconds stored the hint is left out and the box falls
  // back to "Automatic".
  const own = stored.video;
  return (
    <div className={tuningGridClass}>
      <TuningNumber
        label="Length in seconds"
        description={fixedLength ? "This model chooses how long its clips are." : undefined}
        disabled={fixedLength}
        own={own?.seconds === undefined ? `${defaultSeconds} (its usual)` : undefined}
        value={form.seconds}
        onChange={(seconds) => onChange({ seconds })}
        error={errors.seconds}
      />
      {(fps || defaultFps) && (
        <TuningNumber
          isWhole
          label="Frames per second"
          own={own?.fps === undefined && defaultFps ? String(defaultFps) : undefined}
          value={form.fps}
          onChange={(next) => onChange({ fps: next })}
          error={errors.fps}
        />
      )}
      {resolutions && (
        <TuningChoice
          label="Resolution"
          choices={choicesOf(resolutions)}
          own={own?.resolution === undefined ? "720p when offered" : undefined}
          maxLength={20}
          value={form.resolution}
          onChange={(resolution) => onChange({ resolution })}
        />
      )}
    </div>
  );
}
