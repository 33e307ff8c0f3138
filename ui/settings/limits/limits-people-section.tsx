/*
 * Shows each person who isn't disabled with how close they are to their limits, the most pressing
 * first. The limits for everyone come from the settings and go two ways: into the query key, so
 * that a change of them fetches the figures anew, and down to each row, whose dialog needs them. A
 * failed query puts its message in place of the table, and until there is data only the section's
 * heading shows.
 */
import { keepPreviousData, useQuery } from "@tanstack/react-query";
import type { PersonLimits } from "@velmora/protocol/limits";
import { describeError } from "../../client/describe-error.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable } from "../settings-table.tsx";
import { closestLimit } from "./limit-texts.ts";
import { PersonLimitsRow } from "./person-limits-row.tsx";

const columns = [
  { label: "Person" },
  { label: "Closest limit", className: "w-1/2" },
  { label: "Actions", hidden: true },
];

/** Everybody against their limits, those who are stopped or nearly so first. */
export function LimitsPeopleSection({ id }: { id: "limits.people" | "usage.people" }) {
  const { label, description } = settingMeta(id);
  const { settings } = useSettings();
  // Until the settings are there, an empty object stands in. Once they arrive with limits, the key
  // changes and a second query runs, while keepPreviousData leaves the earlier rows on screen.
  const system = settings?.limits ?? {};
  const { data: people, error } = useQuery({
    // Other limits for everyone make other figures for each person.
    queryKey: [...queryKeys.limitsEveryone, JSON.stringify(system)],
    queryFn: () => rpcClient.call("limits.everyone", {}),
    staleTime: 0,
    refetchOnMount: "always",
    placeholderData: keepPreviousData,
  });
  return (
    <SettingsSection id={id} title={label} description={description}>
      {error ? (
        <p role="alert" className="text-danger-text">
          {describeError(error).message}
        </p>
      ) : (
        people && (
          <SettingsTable label={label} columns={columns} fits>
            {inOrder(people).map((person) => (
              <PersonLimitsRow key={person.id} person={person} system={system} />
            ))}
          </SettingsTable>
        )
      )}
    </SettingsSection>
  );
}

/**
 * Ranks by the closest limit: 2 when reached, 1 when near, 0 otherwise or without one. Equal ranks
 * go by name, so a near Zoe comes before an unlimited Adam.
 */
function inOrder(people: readonly PersonLimits[]): PersonLimits[] {
  const urgency = ({ status }: PersonLimits) => {
    const closest = closestLimit(status);
    return closest?.reached ? 2 : closest?.near ? 1 : 0;
  };
  // filter makes a new array, so the sort in place leaves the query's cached list as it was.
  return people
    .filter(({ disabled }) => !disabled)
    .sort((a, b) => urgency(b) - urgency(a) || a.name.localeCompare(b.name));
}
