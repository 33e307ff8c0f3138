/*
 * Renders one audit event in two layouts, a table row and a list item, which take the same props
 * so that the caller can swap them. Neither keeps an open state: the button reports through
 * `onToggle`, and `open` decides whether the details follow. The date text, the badge and the
 * details are shared by both.
 */
import { AUDIT_CATEGORY_LABELS, type AuditEvent, auditCategory } from "@velmora/protocol/audit";
import { Fragment } from "react";
import { Badge } from "../../../kit/badge.tsx";
import { DisclosureChevron } from "../../../kit/disclosure-chevron.tsx";
import { SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";

export interface ActivityEventProps {
  event: AuditEvent;
  open: boolean;
  onToggle: () => void;
}

/** An event among the columns of a wide window. */
export function ActivityTableRow({ event, open, onToggle }: ActivityEventProps) {
  // `actor` and `ip` can be null. A dash keeps the cell filled here, while the list item leaves
  // them out.
  const { at, actor, kind, summary, ip } = event;
  // The details are a second table row, hence the fragment. Their `colSpan` of 4 must match the
  // number of columns in the table, or they won't span its width.
  return (
    <>
      <SettingsTableRow>
        <SettingsTableCell className="align-top whitespace-nowrap text-secondary tabular-nums">
          {dateTimeText(at)}
        </SettingsTableCell>
        <SettingsTableCell title={actor ?? undefined} className="max-w-28 truncate align-top">
          {actor ?? "—"}
        </SettingsTableCell>
        <SettingsTableCell className="align-top">
          <button
            type="button"
            aria-expanded={open}
            onClick={onToggle}
            className="flex cursor-default items-start gap-1.5 rounded-sm text-left"
          >
            <DisclosureChevron open={open} className="mt-0.75" />
            <AuditKindBadge kind={kind} />
            <span className="wrap-anywhere">{summary}</span>
          </button>
        </SettingsTableCell>
        <SettingsTableCell
          title={ip ?? undefined}
          className="max-w-28 truncate align-top font-mono text-sm text-secondary"
        >
          {ip ?? "—"}
        </SettingsTableCell>
      </SettingsTableRow>
      {open && (
        <tr>
          <td colSpan={4} className="px-3.5 pb-3.5">
            <ActivityDetails event={event} />
          </td>
        </tr>
      )}
    </>
  );
}

/** The same in a narrow window. */
export function ActivityListItem({ event, open, onToggle }: ActivityEventProps) {
  const { at, actor, kind, summary, ip } = event;
  // The details are outside the button, so a click in them doesn't close the item.
  return (
    <li className="framed-row">
      <button
        type="button"
        aria-expanded={open}
        onClick={onToggle}
        className="w-full cursor-default px-3.5 py-2.5 text-left"
      >
        <span className="block wrap-anywhere">{summary}</span>
        <span className="mt-1 flex flex-wrap items-center gap-x-2 gap-y-1 text-sm text-muted">
          <AuditKindBadge kind={kind} />
          <span>{dateTimeText(at)}</span>
          {actor && <span>{actor}</span>}
          {ip && <span className="font-mono">{ip}</span>}
        </span>
      </button>
      {open && (
        <div className="px-3.5 pb-3.5">
          <ActivityDetails event={event} />
        </div>
      )}
    </li>
  );
}

/**
 * `time` is in milliseconds since the epoch. The undefined locale means the one of the reader's
 * environment, and the time is shown in the local zone.
 */
const dateTimeText = (time: number) =>
  new Date(time).toLocaleString(undefined, { dateStyle: "medium", timeStyle: "medium" });

/**
 * The tone goes by the exact kind but the text by its category, so `signin.failed` and
 * `signin.blocked` can differ in tone under one label. A category without a label shows its own
 * name.
 */
function AuditKindBadge({ kind }: { kind: string }) {
  const category = auditCategory(kind);
  const tone =
    kind === "signin.blocked" ? "danger" : kind === "signin.failed" ? "warning" : "neutral";
  return <Badge tone={tone}>{AUDIT_CATEGORY_LABELS[category] ?? category}</Badge>;
}

function ActivityDetails({ event: { kind, target, detail } }: Pick<ActivityEventProps, "event">) {
  // The kind comes first in its raw form, then the target if there is one, then whatever keys
  // `detail` has. A missing `detail` adds nothing. The terms serve as React keys below.
  const entries = [
    ["Event", kind],
    ...(target ? [["About", target]] : []),
    ...Object.entries(detail ?? {}),
  ];
  // Null shows as a dash. Other values go through `String`, so that false, which React would
  // render as nothing, is still readable.
  return (
    <dl className="grid grid-cols-[max-content_1fr] gap-x-4 gap-y-1 rounded-md bg-fill-ghost-hover px-3 py-2.5 text-sm">
      {entries.map(([term, value]) => (
        <Fragment key={term}>
          <dt className="text-muted">{term}</dt>
          <dd className="font-mono wrap-anywhere">{value === null ? "—" : String(value)}</dd>
        </Fragment>
      ))}
    </dl>
  );
}
