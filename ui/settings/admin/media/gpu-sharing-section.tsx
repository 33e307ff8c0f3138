/*
 * Edits the GPU part of a media draft: which text provider shares the GPU, and whether to unload
 * after each image. The draft belongs to the parent, and a change goes up as a partial for it to
 * merge. The choices come from the providers in the settings, which `gpuPartners` filters and
 * sorts against the draft's address.
 */
import { useSettings } from "../../../client/settings-queries.ts";
import { Field } from "../../../kit/field.tsx";
import { Select } from "../../../kit/select.tsx";
import { Switch } from "../../../kit/switch.tsx";
import type { MediaDraft } from "./media-draft.ts";
import { gpuPartners } from "./media-neighbours.ts";

const nothing = "";

interface GpuSharingSectionProps {
  draft: MediaDraft;
  onChange: (part: Partial<MediaDraft>) => void;
}

/** Who else needs the memory of the GPU that pictures are made on. */
export function GpuSharingSection({ draft, onChange }: GpuSharingSectionProps) {
  const { settings } = useSettings();
  const { sharesGpuWith, freeAfterRun, baseUrl } = draft;
  // Until the settings are there the list is empty, so a partner already chosen is shown by its id
  // for that time.
  const partners = gpuPartners(baseUrl, settings?.providers ?? []);
  // A chosen partner that is no longer a candidate still gets an option, so the select can show
  // what the draft holds.
  const isGone = sharesGpuWith && !partners.some(({ id }) => id === sharesGpuWith);
  // The first option is there in any case, so a length of 1 means there is nobody to share with,
  // and the select is left out.
  const options = [
    { value: nothing, label: "Nothing else" },
    ...partners.map(({ id, name, isSameComputer }) => ({
      value: id,
      label: isSameComputer ? `${name} · same computer` : name,
    })),
    ...(isGone ? [{ value: sharesGpuWith, label: `${sharesGpuWith} (unavailable)` }] : []),
  ];
  return (
    <fieldset
      aria-label="GPU"
      className="flex flex-col gap-3 rounded-lg border border-border p-3.5"
    >
      {options.length > 1 && (
        <Field label="Shares a GPU with">
          <Select
            variant="field"
            options={options}
            value={sharesGpuWith ?? nothing}
            onValueChange={(id) => onChange({ sharesGpuWith: id || undefined })}
          />
        </Field>
      )}
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is one */}
      <label className="flex items-center justify-between gap-3 text-md font-medium">
        Unload after each image
        <Switch checked={freeAfterRun} onCheckedChange={(on) => onChange({ freeAfterRun: on })} />
      </label>
      <p className="text-sm text-muted">
        {sharesGpuWith
          ? "The text model unloads for each image and reloads afterwards, so the next reply starts later."
          : "Unloading frees the GPU for other work, and the next image loads its model again."}
      </p>
    </fieldset>
  );
}
