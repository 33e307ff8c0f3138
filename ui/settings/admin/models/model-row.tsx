/*
 * One model's row in the settings table, with its name, context, capabilities, favorite star,
 * visibility switch and options menu. Stored overrides come before what the model itself reports.
 * Each control writes a single field under the model's ref, and the new value comes back through
 * the props; the row keeps no copy of it. Only the state of the overrides dialog lives here.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import type { ModelOverride } from "@velmora/protocol/settings";
import { memo } from "react";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Switch } from "../../../kit/switch.tsx";
import { SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";
import { writeSetting } from "../../write-setting.ts";
import { FavoriteButton } from "./favorite-button.tsx";
import { InlineRename } from "./inline-rename.tsx";
import { ModelCapabilities } from "./model-capabilities.tsx";
import { ModelContext } from "./model-context.tsx";
import { ModelOptions } from "./model-options.tsx";
import { ModelOverridesDialog } from "./model-overrides-dialog.tsx";

/**
 * `memo` compares these one by one by identity, so the parent has to pass the same `model` and
 * `override` objects while nothing in them changed; fresh copies would render every row again.
 */
interface ModelRowProps {
  model: ModelInfo;
  /**
   * Undefined when nothing is stored for this model.
   */
  override: ModelOverride | undefined;
  providerName: string;
  hasBudget: boolean;
}

/** A change elsewhere in the settings leaves it as it is: there can be hundreds. */
export const ModelRow = memo(function ModelRow(props: ModelRowProps) {
  const { model, override, providerName, hasBudget } = props;
  const { ref, modelId } = model;
  // The dialog is first mounted when its key rises above 0, which spares rows that nobody opened.
  // Each new key mounts it afresh, with a form filled from the current overrides.
  const dialog = useDialogState();
  const name = override?.displayName ?? model.displayName;
  // `??` lets a stored false win: a model that reports itself hidden shows again once `hidden` is
  // false in its override.
  const isHidden = override?.hidden ?? model.hidden;
  const isFavorite = override?.favorite ?? model.favorite;
  // The type parameter ties the value to its field, so `hidden` can't be given a text. Undefined
  // stands for no override: an emptied name and a favorite switched off are both written that way.
  // Nothing waits for the write.
  const set = <Field extends keyof ModelOverride>(field: Field, value: ModelOverride[Field]) =>
    void writeSetting(["models", "overrides", ref, field], value);

  return (
    <SettingsTableRow>
      <SettingsTableCell className={isHidden ? "opacity-60" : undefined}>
        <InlineRename
          name={name}
          label={`Display name for ${modelId}`}
          onCommit={(next) => set("displayName", next || undefined)}
        />
        {name !== modelId && (
          <span title={modelId} className="block truncate font-mono text-xs text-muted">
            {modelId}
          </span>
        )}
      </SettingsTableCell>
      <SettingsTableCell>
        <ModelContext model={model} override={override?.contextLength} hasBudget={hasBudget} />
      </SettingsTableCell>
      <SettingsTableCell>
        <ModelCapabilities model={model} />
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
        <ModelOptions
          model={model}
          name={name}
          providerName={providerName}
          hasBudget={hasBudget}
          onEdit={dialog.show}
        />
        {dialog.key > 0 && (
          <ModelOverridesDialog
            key={dialog.key}
            model={model}
            current={override ?? {}}
            open={dialog.open}
            onOpenChange={dialog.onOpenChange}
          />
        )}
      </SettingsTableCell>
    </SettingsTableRow>
  );
});
