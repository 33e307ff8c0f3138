/*
 * Draws one person as a table row: the name with a badge, the limit they are closest to, and a
 * button that opens the dialog for editing. Only that one limit is shown here; the dialog has a
 * meter for each of the person's rows. The person and the limits for everyone are handed on to the
 * dialog unchanged.
 */
import {
  LIMIT_INFO,
  LIMIT_KEYS,
  type LimitsSettings,
  type PersonLimits,
} from "@velmora/protocol/limits";
import { Pencil } from "lucide-react";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Badge } from "../../kit/badge.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";
import { closestLimit, formatLimitUsage, limitTone, shortLimitLabels } from "./limit-texts.ts";
import { PersonLimitsDialog } from "./person-limits-dialog.tsx";

interface PersonLimitsRowProps {
  person: PersonLimits;
  system: LimitsSettings;
}

export function PersonLimitsRow({ person, system }: PersonLimitsRowProps) {
  const { name, username, status, own } = person;
  // The one limit behind the label, the badge and the bar. The bar takes used divided by max, so
  // 300 of 400 gives 0.75. Without such a limit the cell says "No limits" for an exempt person and
  // "No limit set" for others.
  const closest = closestLimit(status);
  // The key is taken out and given to the dialog by itself, because React wants keys written
  // directly and not spread. When it changes, the dialog mounts afresh and builds its form from
  // the person's current limits.
  const { key, show, ...editing } = useDialogState();
  // Compares with undefined and not by truthiness, so a limit stored as null or 0 still counts as
  // the person's own. The badge for exempt people comes first and hides this one.
  const hasOwn = own.exempt || LIMIT_KEYS.some((limit) => own[limit] !== undefined);
  return (
    <SettingsTableRow>
      <SettingsTableCell className="max-w-48">
        <span className="flex items-center gap-2">
          <span className="truncate" title={name}>
            {name}
          </span>
          {status.exempt ? (
            <Badge tone="accent">Exempt</Badge>
          ) : (
            hasOwn && <Badge>Own limits</Badge>
          )}
        </span>
        <span className="block truncate text-sm text-muted">{username}</span>
      </SettingsTableCell>
      <SettingsTableCell>
        {closest ? (
          <>
            <span className="flex flex-wrap items-center gap-x-2 gap-y-1 tabular-nums">
              {shortLimitLabels[closest.key]} · {formatLimitUsage(closest)}
              {closest.reached ? (
                <Badge tone="danger">At limit</Badge>
              ) : (
                closest.near && <Badge tone="warning">Near limit</Badge>
              )}
            </span>
            <ProgressBar
              value={closest.used / closest.max}
              tone={limitTone(closest)}
              aria-label={`${name}: ${LIMIT_INFO[closest.key].label}`}
              className="mt-1.5"
            />
          </>
        ) : (
          <span className="text-muted">{status.exempt ? "No limits" : "No limit set"}</span>
        )}
      </SettingsTableCell>
      <SettingsTableCell className="pl-0 text-right">
        <IconButton icon={Pencil} label={`Edit the limits of ${name}`} onClick={show} />
        <PersonLimitsDialog key={key} {...editing} person={person} system={system} />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
