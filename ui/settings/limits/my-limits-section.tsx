/*
 * Shows the signed-in person's own limits as one meter per row, or a single sentence in their
 * place if they are exempt. A note about unpriced use follows when there is one for the status.
 */
import { useMyLimits } from "../../client/limit-queries.ts";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { LimitMeter } from "./limit-meter.tsx";
import { unpricedLimitNote } from "./limit-texts.ts";

export function MyLimitsSection() {
  const { label, description } = settingMeta("usage.limits");
  const { data: status } = useMyLimits();
  // Nothing is drawn while the status loads or when no limit applies. An exempt person has the
  // section even without rows, because the sentence about it still has to be read.
  if (!status || (status.rows.length === 0 && !status.exempt)) return null;
  const note = unpricedLimitNote(status);
  return (
    <SettingsSection id="usage.limits" title={label} description={description}>
      {status.exempt && <p className="text-muted">An admin lifted all limits for you.</p>}
      {!status.exempt &&
        status.rows.map((row) => (
          <div key={row.key} className="framed-row px-3.5 py-2.75">
            <LimitMeter row={row} />
          </div>
        ))}
      {note && <p className="text-sm text-muted">{note}</p>}
    </SettingsSection>
  );
}
