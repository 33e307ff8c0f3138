/*
 * Lets the retention time of the activity log be chosen, which is a server setting, and saves the
 * log as a JSON file. The export asks the server anew with the filter handed in, so it doesn't
 * depend on how many pages the list has loaded. The filter has no bearing on the retention.
 */
import { type AuditFilter, RETENTION_DAYS } from "@velmora/protocol/audit";
import { Download } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { downloadText } from "../../../client/download-text.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Button } from "../../../kit/button.tsx";
import { Select } from "../../../kit/select.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { useServerSetting } from "../../use-server-setting.ts";

const RETENTION_CHOICES = [7, 14, 30, 60, 90, 180, 365];

export function ActivityKeepAndExport({ filter }: { filter: AuditFilter }) {
  const retention = useServerSetting<number>(["audit", "retentionDays"]);
  // While the setting has no value, the protocol's default shows as chosen.
  const days = retention.value ?? RETENTION_DAYS.default;
  // A number of days outside the usual choices needs an option too, or the select couldn't show
  // it: 45 gives 7, 14, 30, 45, 60 and so on. The set drops a repeated 30, and the numeric
  // comparison keeps 7 before 14, which sorting as text would reverse.
  const choices = [...new Set([...RETENTION_CHOICES, days])].sort((a, b) => a - b);
  const [exporting, setExporting] = useState(false);
  const { run } = useActionError({ toast: true });

  const save = async () => {
    setExporting(true);
    await run(async () => {
      const log = await rpcClient.call("audit.export", filter);
      // The first ten characters of the ISO string, such as 2026-03-28: the day in UTC, not in
      // local time.
      const today = new Date().toISOString().slice(0, 10);
      downloadText(`velmora-activity-${today}.json`, JSON.stringify(log, null, 2));
      const { length } = log.events;
      toast.success(`Saved ${log.truncated ? "the newest " : ""}${length} events.`);
    });
    // Relies on `run` reporting a failure instead of throwing it; otherwise the button would stay
    // in its loading state.
    setExporting(false);
  };

  return (
    <SettingsSection title="Keep and export">
      <SettingRow id="activity.retention" setting={retention}>
        {(label) => (
          <Select
            {...label}
            variant="field"
            options={choices.map((count) => ({ value: String(count), label: `${count} days` }))}
            value={String(days)}
            onValueChange={(count) => retention.set(Number(count))}
          />
        )}
      </SettingRow>
      <SettingRow id="activity.export">
        <Button size="sm" leadingIcon={Download} loading={exporting} onClick={save}>
          Export JSON
        </Button>
      </SettingRow>
    </SettingsSection>
  );
}
