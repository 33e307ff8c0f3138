/*
 * Renders one media model as a table row with its name, capabilities, favorite button, visibility
 * switch and options menu. What it shows comes from three props: the model as listed, the override
 * stored for it and the default models by kind. Toggles and default choices are written to the
 * settings without a copy in the row, so it changes once new props arrive.
 */
import type { AudioKind, ImageModelInfo, ImageModelOverride } from "@velmora/protocol/images";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { Check, SlidersHorizontal } from "lucide-react";
import { memo } from "react";
import { type MediaKind, makesMedia } from "../../../../client/media-queries.ts";
import { useDialogState } from "../../../../client/use-dialog-state.ts";
import { Badge } from "../../../../kit/badge.tsx";
import { MenuItem } from "../../../../kit/menu.tsx";
import { OptionsMenu } from "../../../../kit/options-menu.tsx";
import { Switch } from "../../../../kit/switch.tsx";
import { SettingsTableCell, SettingsTableRow } from "../../../settings-table.tsx";
import { writeSetting } from "../../../write-setting.ts";
import { FavoriteButton } from "../../models/favorite-button.tsx";
import { MediaTuningDialog } from "../tuning/media-tuning-dialog.tsx";
import { MediaCapabilities } from "./media-capabilities.tsx";

const kindLabels: Record<AudioKind, string> = {
  speech: "speech",
  music: "music",
  sound: "sound effects",
};

/**
 * The order counts: it sets the order of the menu items and of the kinds named in the badge.
 */
const kinds = ["image", "video", "speech", "music", "sound"] as const;

interface MediaModelRowProps {
  model: ImageModelInfo;
  /**
   * Undefined when nothing is stored for this model; the tuning dialog then gets an empty object.
   */
  override: ImageModelOverride | undefined;
  defaults: SettingsSchema["models"]["defaults"];
}

/** A change elsewhere in the settings leaves it as it is. */
export const MediaModelRow = memo(function MediaModelRow(props: MediaModelRowProps) {
  const { model, override, defaults } = props;
  const { ref, modelId, displayName: name, description, capabilities } = model;
  // The dialog is mounted once `key` is above 0, and a new key gives it a fresh form. It needs
  // that because it reads the override at mount alone.
  const tuning = useDialogState();
  // The stored override wins over the listed model. `??` rather than `||` matters here: a stored
  // false must beat a listed true, or a model hidden by default could not be shown.
  const isHidden = override?.hidden ?? model.hidden;
  const isFavorite = override?.favorite ?? model.favorite;
  // The write isn't awaited. Taking a favorite off passes undefined instead of false, while the
  // visibility switch passes true or false.
  const set = (field: "hidden" | "favorite", value: boolean | undefined) =>
    void writeSetting(["imageModels", "overrides", ref, field], value);
  // `kind` is undefined when it comes from `made[0]` of a model that makes none of the kinds;
  // nothing is written then.
  const makeDefault = (kind: MediaKind | undefined) =>
    kind && void writeSetting(["models", "defaults", kind], ref);

  // Filtering keeps the order of `kinds`, so `made[0]`, the kind that the single menu item writes,
  // is "image" for any model that makes images.
  const made = kinds.filter((kind) => makesMedia(model, kind));
  // A model can be the default for some of its kinds and not for others, so each one is compared
  // by itself.
  const isDefaultFor = made.filter((kind) => defaults[kind] === ref);
  const soundKinds = made.filter((kind) => kind !== "image" && kind !== "video");
  // From two sound kinds on, each gets its own menu item: a model for speech and music offers
  // "Make default for speech" and "Make default for music". With one sound kind or none there is a
  // single "Make default".
  const isVersatile = soundKinds.length > 1;
  // A model for speech and music that is the default for music alone reads "Default for music",
  // and "Default for speech and music" when it is both. When it is the default for nothing, the
  // badge isn't rendered and this text goes unused.
  const defaultText = isVersatile
    ? `Default for ${soundKinds
        .filter((kind) => isDefaultFor.includes(kind))
        .map((kind) => kindLabels[kind])
        .join(" and ")}`
    : "Default";

  return (
    <SettingsTableRow>
      <SettingsTableCell className={isHidden ? "opacity-60" : undefined}>
        <span className="flex flex-wrap items-center gap-x-2 gap-y-0.5">
          <span className="font-name wrap-anywhere">{name}</span>
          {isDefaultFor.length > 0 && <Badge tone="accent">{defaultText}</Badge>}
        </span>
        {name !== modelId && (
          <span className="block font-mono text-xs wrap-anywhere text-muted">{modelId}</span>
        )}
        {description && <span className="block text-sm text-muted">{description}</span>}
      </SettingsTableCell>
      <SettingsTableCell className="narrow:hidden">
        <MediaCapabilities capabilities={capabilities} />
      </SettingsTableCell>
      <SettingsTableCell className="px-0">
        <FavoriteButton
          name={name}
          isFavorite={isFavorite}
          onToggle={() => set("favorite", isFavorite ? undefined : true)}
        />
      </SettingsTableCell>
      <SettingsTableCell>
        <Switch
          size="sm"
          aria-label={`Show ${name} in the model picker`}
          checked={!isHidden}
          onCheckedChange={(shown) => set("hidden", !shown)}
          className="align-middle"
        />
      </SettingsTableCell>
      <SettingsTableCell className="pr-2 pl-0 text-right">
        <OptionsMenu label={`${name} options`}>
          <MenuItem icon={SlidersHorizontal} onClick={tuning.show}>
            Description and tuning…
          </MenuItem>
          {isVersatile ? (
            soundKinds.map((kind) => (
              <MenuItem
                key={kind}
                icon={Check}
                disabled={isDefaultFor.includes(kind)}
                onClick={() => makeDefault(kind)}
              >
                Make default for {kindLabels[kind]}
              </MenuItem>
            ))
          ) : (
            <MenuItem
              icon={Check}
              disabled={isDefaultFor.length > 0}
              onClick={() => makeDefault(made[0])}
            >
              Make default
            </MenuItem>
          )}
        </OptionsMenu>
        {tuning.key > 0 && (
          <MediaTuningDialog
            key={tuning.key}
            model={model}
            current={override ?? {}}
            open={tuning.open}
            onOpenChange={tuning.onOpenChange}
          />
        )}
      </SettingsTableCell>
    </SettingsTableRow>
  );
});
