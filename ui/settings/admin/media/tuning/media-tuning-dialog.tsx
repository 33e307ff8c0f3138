/*
 * Edits what is stored for one media model: its name, its description and the tuning that fits its
 * output. The values live in one form object, which the dialog owns and the field groups change
 * through partial updates. Saving turns the form into an override, checks it, writes the changed
 * keys one after another and closes the dialog if that worked.
 */
import type { ImageModelInfo, ImageModelOverride } from "@velmora/protocol/images";
import { useState } from "react";
import { rpcClient } from "../../../../client/rpc-client.ts";
import { useActionError } from "../../../../client/use-action-error.ts";
import { Field } from "../../../../kit/field.tsx";
import { FormDialog } from "../../../../kit/form-dialog.tsx";
import { TextArea } from "../../../../kit/text-area.tsx";
import { TextInput } from "../../../../kit/text-input.tsx";
import { ImageTuningFields } from "./image-tuning-fields.tsx";
import { SoundTuningFields } from "./sound-tuning-fields.tsx";
import {
  TUNING_KEYS,
  type TuningErrors,
  type TuningForm,
  tunedOverride,
  tuningErrors,
  tuningFormFromOverrides,
} from "./tuning-form.ts";
import { VideoTuningFields } from "./video-tuning-fields.tsx";

/**
 * What each group of tuning fields gets. `stored` is the saved override and `form` what is being
 * typed; the groups need both, since they show a model's own value as a hint only where nothing is
 * stored.
 */
export interface TuningFieldsProps {
  model: ImageModelInfo;
  stored: ImageModelOverride;
  form: TuningForm;
  onChange: (part: Partial<TuningForm>) => void;
  errors: TuningErrors;
}

interface MediaTuningDialogProps {
  model: ImageModelInfo;
  current: ImageModelOverride;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Says what a media model is good at, and sets it up. Needs a new `key` at each opening. */
export function MediaTuningDialog(props: MediaTuningDialogProps) {
  const { model, current, open, onOpenChange } = props;
  // These choose the field groups. Video and sound fields need the matching output and its
  // details, and the image fields need `tunable`. Only video is kept out of the latter, so a
  // tunable audio model gets image fields below its sound fields.
  const { video, audio, output, tunable } = model.capabilities;
  const [form, setForm] = useState(() => tuningFormFromOverrides(current));
  const [errors, setErrors] = useState<TuningErrors>({});
  const [isSaving, setIsSaving] = useState(false);
  const { error, run } = useActionError();
  // Builds on the form of the current render, so fields that change together belong in one `part`:
  // of two calls in the same event, the second would undo the first.
  const set = (part: Partial<TuningForm>) => setForm({ ...form, ...part });
  const fields = { model, stored: current, form, onChange: set, errors };

  const save = async () => {
    // The check works on the converted override, not on the raw form. Its result is stored before
    // the early return, so marks from an earlier try go away once the values are right.
    const next = tunedOverride(form);
    const wrong = tuningErrors(next);
    setErrors(wrong);
    if (Object.keys(wrong).length > 0) return;
    setIsSaving(true);
    // One `run` spans the whole loop, so the first write that fails ends it and the later keys
    // aren't sent. The dialog then stays open with the error and the typed values.
    const worked = await run(async () => {
      for (const key of TUNING_KEYS) {
        const value = next[key];
        // Compared as JSON because a value can be an object, and `===` would call two equal ones
        // different. Two undefined values count as equal too. The order of fields matters, so the
        // same content in another order is written once more.
        if (JSON.stringify(value) === JSON.stringify(current[key])) continue;
        const path = ["imageModels", "overrides", model.ref, key];
        // An empty field leaves its key undefined; there is no value to store then, so the key is
        // reset instead of set.
        if (value === undefined) await rpcClient.call("settings.reset", { layer: "global", path });
        else await rpcClient.call("settings.set", { layer: "global", path, value });
      }
    });
    setIsSaving(false);
    if (worked) onOpenChange(false);
  };

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      width={520}
      title={model.displayName}
      description="Empty fields keep what Velmora detected."
      submitLabel="Save"
      pending={isSaving}
      onSubmit={save}
      error={error}
    >
      <Field label="Name">
        <TextInput
          maxLength={100}
          placeholder={model.modelId}
          value={form.displayName}
          onChange={(event) => set({ displayName: event.target.value })}
        />
      </Field>
      <Field
        label="What it’s good at"
        description="The text model reads this when it chooses a model."
      >
        <TextArea
          rows={2}
          maxLength={200}
          placeholder="Photos of people, fast drafts, posters with text…"
          value={form.description}
          onChange={(event) => set({ description: event.target.value })}
        />
      </Field>
      {output === "video" && video && <VideoTuningFields {...fields} video={video} />}
      {output === "audio" && audio && <SoundTuningFields {...fields} audio={audio} />}
      {tunable && output !== "video" && <ImageTuningFields {...fields} />}
    </FormDialog>
  );
}
