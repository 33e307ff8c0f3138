/*
 * Lists the stored model prices in a table and lets them be added, edited and removed. The setting
 * is a record from model reference to price, and the table, the removal and the dialog share that
 * one binding; each write passes the complete record. A single dialog serves both adding and
 * editing, and the edited state tells it which of the two is meant.
 */
import { parseModelRef } from "@velmora/protocol/models";
import type { Price } from "@velmora/protocol/settings";
import { Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { formatUsd } from "../../client/format-usd.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";
import { useServerSetting } from "../use-server-setting.ts";
import { longContextText } from "./long-context-text.ts";
import { ModelName } from "./model-name.tsx";
import { PriceDialog } from "./price-dialog.tsx";
import type { ModelKey } from "./usage-by-model.ts";
import { useModelNames } from "./use-model-names.ts";

/**
 * The cells of a row follow this order by position, so moving a price column here means moving its
 * amount in the row as well.
 */
const columns = [
  { label: "Model" },
  { label: "Input", className: "text-right" },
  { label: "Output", className: "text-right" },
  { label: "Cache read", className: "text-right" },
  { label: "Cache write", className: "text-right" },
  { label: "Actions", hidden: true },
];

/**
 * A reference that parseModelRef can't take apart still gets a row: the provider is then empty and
 * the whole reference serves as the model id. The ref itself stays unchanged, because it is the
 * key under which the price is stored.
 */
const keyOf = (ref: string): ModelKey => ({
  ref,
  ...(parseModelRef(ref) ?? { providerId: "", modelId: ref }),
});

export function PricesSection() {
  const { label, description } = settingMeta("usage.prices");
  const setting = useServerSetting<Readonly<Record<string, Price>>>(["pricing"]);
  const namesOf = useModelNames();
  // Null stands for adding a price, in which case the dialog lets the person choose the model.
  const [edited, setEdited] = useState<ModelKey | null>(null);
  // The key is taken out of the rest because React wants it given directly and not in a spread.
  // When it changes, PriceDialog is mounted anew and fills its fields from the current model.
  const { key, show, ...dialog } = useDialogState();
  // Object.entries makes a new array, so sorting it in place leaves the setting's value alone. The
  // order is that of the references, which can differ from that of the names shown.
  const prices = Object.entries(setting.value ?? {}).sort(([a], [b]) => a.localeCompare(b));

  // The dialog reads its model when it mounts, so the choice is made together with the opening.
  const edit = (model: ModelKey | null) => {
    setEdited(model);
    show();
  };
  // Writes a record of all the prices but this one, without asking first. The result is ignored
  // because a failure shows through setting.error above the table. That message is held back while
  // the dialog is open, since the dialog shows the same error itself.
  const remove = (ref: string) =>
    void setting.set(Object.fromEntries(prices.filter(([other]) => other !== ref)));

  return (
    <SettingsSection
      id="usage.prices"
      title={label}
      description={description}
      action={
        <Button size="sm" leadingIcon={Plus} onClick={() => edit(null)}>
          Add price
        </Button>
      }
    >
      {setting.error && !dialog.open && (
        <p role="alert" className="text-danger-text">
          {setting.error}
        </p>
      )}
      {prices.length === 0 ? (
        <p className="text-muted">No prices yet. Requests count their tokens, without a cost.</p>
      ) : (
        <SettingsTable label={label} columns={columns}>
          {prices.map(([ref, price]) => {
            // Edit gets this whole key: its ref finds the stored price in the dialog, and its two
            // ids give the name to show.
            const model = keyOf(ref);
            const names = namesOf(model.providerId, model.modelId);
            return (
              <SettingsTableRow key={ref}>
                <SettingsTableCell title={ref} className="wrap-anywhere">
                  <ModelName {...names} />
                  {price.longContext && (
                    <span className="block text-sm text-muted">
                      {longContextText(price.longContext)}
                    </span>
                  )}
                </SettingsTableCell>
                {[price.input, price.output, price.cacheRead, price.cacheWrite].map(
                  (amount, index) => (
                    <SettingsTableCell
                      // biome-ignore lint/suspicious/noArrayIndexKey: the columns keep their order.
                      key={index}
                      className="text-right whitespace-nowrap tabular-nums"
                    >
                      {amount === undefined ? (
                        <span className="text-muted">as input</span>
                      ) : (
                        formatUsd(amount)
                      )}
                    </SettingsTableCell>
                  ),
                )}
                <SettingsTableCell className="pl-0 text-right whitespace-nowrap">
                  <IconButton
                    icon={Pencil}
                    label={`Edit the price of ${names.model}`}
                    onClick={() => edit(model)}
                  />
                  <IconButton
                    icon={Trash2}
                    label={`Remove the price of ${names.model}`}
                    onClick={() => remove(ref)}
                  />
                </SettingsTableCell>
              </SettingsTableRow>
            );
          })}
        </SettingsTable>
      )}
      <PriceDialog key={key} {...dialog} setting={setting} model={edited} />
    </SettingsSection>
  );
}
