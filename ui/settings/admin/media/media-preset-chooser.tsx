/*
 * Shows the media presets as buttons under group headings and hands the chosen one to the parent,
 * holding no state itself. `isOwnServer` picks the icon here, and the provider form uses it to
 * decide whether to show the GPU section.
 */
import { IMAGE_PROVIDER_PRESETS, type ImageProviderPreset } from "@velmora/protocol/image-presets";
import { ChevronRight, Cloud, Server } from "lucide-react";
import { Icon } from "../../../kit/icon.tsx";
import { IconTile } from "../../../kit/icon-tile.tsx";

/**
 * Pairs a preset's `group` with its heading, in the order they appear on screen. A preset whose
 * group isn't listed here would not be shown, and a group without presets would still show its
 * heading.
 */
const groups = [
  ["local", "Local"],
  ["cloud", "Cloud"],
  ["aggregator", "Aggregators"],
  ["custom", "Custom"],
] as const;

/** Runs on somebody's own computer, as far as anybody knows. */
export const isOwnServer = ({ group }: ImageProviderPreset) =>
  group === "local" || group === "custom";

interface MediaPresetChooserProps {
  onChoose: (preset: ImageProviderPreset) => void;
}

export function MediaPresetChooser({ onChoose }: MediaPresetChooserProps) {
  // Filtering keeps the order of `IMAGE_PROVIDER_PRESETS`, so that list decides the order within a
  // group.
  return (
    <div className="flex flex-col gap-5">
      {groups.map(([group, label]) => (
        <section key={group} aria-label={label}>
          <h3 className="mb-1.5 text-sm text-muted">{label}</h3>
          <div className="-mx-1.5 grid grid-cols-2 gap-x-2 narrow:grid-cols-1">
            {IMAGE_PROVIDER_PRESETS.filter((preset) => preset.group === group).map((preset) => (
              <button
                key={preset.id}
                type="button"
                onClick={() => onChoose(preset)}
                className="flex min-w-0 items-center gap-2.5 rounded-md px-1.5 py-1.5 text-left transition-colors hover:bg-fill-ghost-hover"
              >
                <IconTile icon={isOwnServer(preset) ? Server : Cloud} />
                <span className="min-w-0 flex-1 truncate font-name">{preset.label}</span>
                <Icon icon={ChevronRight} className="text-muted" />
              </button>
            ))}
          </div>
        </section>
      ))}
    </div>
  );
}
