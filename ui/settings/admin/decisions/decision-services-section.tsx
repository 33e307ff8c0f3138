/*
 * Lists the configured decision services and owns the one dialog that both adds and edits them.
 * The services come from the settings and the hints at their keys from the secrets, matched up row
 * by row. A row asks for the dialog with its config, the button below without one.
 */
import type { DecisionServiceConfig } from "@velmora/protocol/decisions";
import { Plus } from "lucide-react";
import { useSecrets } from "../../../client/secret-queries.ts";
import { useSettings } from "../../../client/settings-queries.ts";
import { storedKeyHint } from "../../../client/stored-key-hint.ts";
import { Button } from "../../../kit/button.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingRow } from "../../setting-row.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { useDialogRequest } from "../providers/use-dialog-request.ts";
import { DecisionServiceDialog } from "./decision-service-dialog.tsx";
import { DecisionServiceRow } from "./decision-service-row.tsx";

export function DecisionServicesSection() {
  // Until the settings arrive there are no rows, but the row for adding is there already.
  const { settings } = useSettings();
  const { data: secrets } = useSecrets();
  // `request` is the config given to `show`, or undefined when adding. The `key` goes to the
  // dialog separately, as that takes its starting values only when it is mounted; the rest is
  // spread into it as its props for opening and closing.
  const { key, request, show, ...dialog } = useDialogRequest<DecisionServiceConfig>();
  const { label, description } = settingMeta("decisions.services");
  return (
    <SettingsSection id="decisions.services" title={label} description={description}>
      {settings?.decisions.services.map((config) => (
        <DecisionServiceRow
          key={config.id}
          config={config}
          keyHint={storedKeyHint(config.apiKey, secrets)}
          onEdit={() => show(config)}
        />
      ))}
      <SettingRow id="decisions.services.add">
        <Button leadingIcon={Plus} onClick={() => show()}>
          Add service
        </Button>
      </SettingRow>
      <DecisionServiceDialog key={key} {...dialog} existing={request} />
    </SettingsSection>
  );
}
