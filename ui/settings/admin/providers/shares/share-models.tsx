import type { ModelInfo } from "@velmora/protocol/models";
import { Checkbox } from "../../../../kit/checkbox.tsx";

interface ShareModelsProps {
  models: readonly ModelInfo[];
  /** Ids in the order in which they were ticked; null for all models, also those to come. */
  chosen: readonly string[] | null;
  onChange: (chosen: readonly string[] | null) => void;
}

export function ShareModels({ models, chosen, onChange }: ShareModelsProps) {
  const row = "flex items-center gap-2";
  return (
    <div className="flex flex-col gap-2">
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is one */}
      <label className={row}>
        <Checkbox checked={!chosen} onCheckedChange={(all) => onChange(all ? null : [])} />
        {`All of its models${models.length ? ` (${models.length})` : ""}`}
      </label>
      {chosen && (
        <fieldset
          aria-label="Models"
          className="flex max-h-44 flex-col gap-2 overflow-y-auto rounded-lg border border-border px-3.5 py-2.5"
        >
          {models.map(({ modelId, displayName }) => (
            // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is one
            <label key={modelId} className={row}>
              <Checkbox
                checked={chosen.includes(modelId)}
                onCheckedChange={(ticked) =>
                  onChange(ticked ? [...chosen, modelId] : chosen.filter((id) => id !== modelId))
                }
              />
              <span className="min-w-0 truncate">{displayName}</span>
            </label>
          ))}
        </fieldset>
      )}
    </div>
  );
}
