/*
 * Lists the shared connectors as a plain table, without any controls. It takes the live status of
 * the connectors, leaves out personal ones and shows the name, tools, type and state of the rest.
 * The data has three cases: not there yet, empty, and filled, and just the last two show anything
 * below the heading.
 */
import { useMcpStatus } from "../../client/connector-queries.ts";
import { pluralCount } from "../../client/plural-count.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";
import { ConnectorIcon } from "./connectors/connector-icon.tsx";
import { CONNECTOR_TYPE_LABELS } from "./connectors/connector-labels.ts";
import { ConnectorStatusLabel } from "./connectors/connector-status-label.tsx";

/**
 * The order matches the cells of each row below.
 */
const columns = [{ label: "Connector" }, { label: "Type" }, { label: "Status" }];

/** The connectors of everybody, for people who don't manage them. */
export function ConnectorListReadOnly() {
  // Stays undefined until a status has arrived, so "No connectors yet" doesn't flash up while
  // loading. It does appear if all the connectors are personal.
  const shared = useMcpStatus()?.filter(({ personal }) => !personal);
  return (
    <SettingsSection
      title="Connectors"
      description="Tools from other services for your conversations. An admin sets them up; choose which ones a conversation uses under + › Connectors."
    >
      {shared?.length === 0 && <p className="text-muted">No connectors yet.</p>}
      {shared && shared.length > 0 && (
        <SettingsTable label="Connectors" columns={columns}>
          {shared.map(({ name, type, state, tools }) => {
            // Tools "read" and "write" give "read, write". Without tools this is an empty string,
            // which hides the second line of the cell. The line is cut off when too long, so the
            // full list is also its tooltip.
            const names = tools.map((tool) => tool.name).join(", ");
            return (
              <SettingsTableRow key={name}>
                <SettingsTableCell className="w-full max-w-0">
                  <span className="flex items-center gap-2.5">
                    <ConnectorIcon />
                    <span className="min-w-0">
                      <span className="block truncate font-name">{name}</span>
                      {names && (
                        <span title={names} className="block truncate text-sm text-muted">
                          {pluralCount(tools.length, "tool")}: {names}
                        </span>
                      )}
                    </span>
                  </span>
                </SettingsTableCell>
                <SettingsTableCell className="text-secondary">
                  {CONNECTOR_TYPE_LABELS[type]}
                </SettingsTableCell>
                <SettingsTableCell className="text-secondary">
                  <ConnectorStatusLabel state={state} />
                </SettingsTableCell>
              </SettingsTableRow>
            );
          })}
        </SettingsTable>
      )}
    </SettingsSection>
  );
}
