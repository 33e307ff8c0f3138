/*
 * Lists the servers found for an import, each with a checkbox. It keeps no state of its own: the
 * ticks follow from the taken and unchecked names, and a click only reports the name to onToggle.
 * Each row also says what becomes of the credentials in the entry, which depends on where they
 * stand in it and on whether the import is personal.
 */
import type { McpImportEntry } from "@velmora/protocol/mcp";
import { pluralCount } from "../../../client/plural-count.ts";
import { Badge } from "../../../kit/badge.tsx";
import { Checkbox } from "../../../kit/checkbox.tsx";
import { CONNECTOR_TYPE_LABELS, connectorTarget } from "./connector-labels.ts";

interface ImportEntriesProps {
  entries: readonly McpImportEntry[];
  /**
   * Names that are already in use. Their rows are locked, unticked and marked as added.
   */
  taken: ReadonlySet<string>;
  /**
   * Holds what is to be left out, not what is chosen, so with an empty set every server that isn't
   * taken is ticked.
   */
  unchecked: ReadonlySet<string>;
  onToggle: (name: string) => void;
  /** They become the person's own instead of everybody's. */
  personal: boolean;
}

/** The servers that were found, each to be taken over or left. */
export function ImportEntries(props: ImportEntriesProps) {
  const { entries, taken, unchecked, onToggle, personal } = props;
  return (
    <ul
      aria-label="Claude Code connectors"
      className="max-h-[50vh] overflow-y-auto rounded-lg border border-border"
    >
      {entries.map((entry) => {
        const { name, config, source } = entry;
        // Goes by the name alone: a server with a different address still counts as added if its
        // name is taken.
        const isTaken = taken.has(name);
        const target = connectorTarget(config);
        const credentials = countCredentials(entry);
        // Only completes the warning about arguments. These stay legible in both kinds of import,
        // but the entry is kept in a different place.
        const where = personal ? "on the server" : "in the settings";
        return (
          <li key={name} className="border-t border-subtle first:border-t-0">
            {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox within it is one */}
            <label className="flex gap-3 px-3.5 py-2.5">
              <Checkbox
                aria-label={name}
                className="mt-0.5"
                checked={!isTaken && !unchecked.has(name)}
                disabled={isTaken}
                onCheckedChange={() => onToggle(name)}
              />
              <span className="min-w-0 flex-1">
                <span className="flex items-center gap-2">
                  <span className="truncate font-name">{name}</span>
                  <Badge>{CONNECTOR_TYPE_LABELS[config.type]}</Badge>
                </span>
                <span title={source} className="block truncate text-sm text-muted">
                  From {source}
                </span>
                <span title={target} className="block truncate font-mono text-sm text-muted">
                  {target}
                </span>
                {isTaken && <span className="block text-sm text-secondary">Already added</span>}
                {!isTaken && !personal && credentials.moved > 0 && (
                  <span className="block text-sm text-secondary">
                    {pluralCount(credentials.moved, "credential")} to move to the secret store
                  </span>
                )}
                {!isTaken && credentials.readable > 0 && (
                  <span className="block text-sm text-warning-text">
                    Stays readable {where}: {pluralCount(credentials.readable, "credential")} among
                    its arguments
                  </span>
                )}
              </span>
            </label>
          </li>
        );
      })}
    </ul>
  );
}

/** Credentials that somebody wrote into the entry. Programs take their arguments only as they are. */
function countCredentials({ secrets }: McpImportEntry) {
  // Each secret begins with the place where it stands. For a shared import,
  // extractConnectorSecrets takes values out of url, env and headers but leaves args alone, so
  // those count as readable. One secret each in args, env and headers gives 1 readable and 2
  // moved.
  const readable = secrets.filter(([place]) => place === "args").length;
  return { readable, moved: secrets.length - readable };
}
