/*
 * Offers a searchable list of apps and hands the pressed one to `onPick`, leaving out those
 * already denied. The search text is part of the query key, so each new text gets its own lookup
 * over the desktop bridge.
 */
import { useQuery } from "@tanstack/react-query";
import type { ComputerApp } from "@velmora/protocol/computer";
import { useState } from "react";
import { desktopBridge } from "../../client/platform.ts";
import { SearchField } from "../../kit/search-field.tsx";

interface DenyAppPickerProps {
  denied: readonly ComputerApp[];
  onPick: (app: ComputerApp) => void;
}

export function DenyAppPicker({ denied, onPick }: DenyAppPickerProps) {
  const [query, setQuery] = useState("");
  const { data: found } = useQuery({
    queryKey: ["desktop", "computer", "apps", query],
    // Falls back to an empty list without a bridge, because a query function must not resolve to
    // undefined.
    queryFn: async () => (await desktopBridge?.computer.apps(query)) ?? [],
    staleTime: Number.POSITIVE_INFINITY,
  });
  // Filtered on render, not in the query, so a newly denied app drops out of cached answers too.
  // Stays undefined until an answer is there, which keeps "No app matches." from showing during a
  // lookup.
  const apps = found?.filter(({ id }) => !denied.some((app) => app.id === id));
  return (
    <>
      <SearchField
        autoFocus
        aria-label="Search apps"
        placeholder="Search apps"
        maxLength={200}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      <ul aria-label="Apps" className="mt-2 h-64 overflow-y-auto overscroll-contain">
        {apps?.length === 0 && <li className="px-2.5 py-1.5 text-muted">No app matches.</li>}
        {apps?.map(({ id, name }) => (
          <li key={id}>
            <button
              type="button"
              onClick={() => onPick({ id, name })}
              className="h-8 w-full truncate rounded-md px-2.5 text-left hover:bg-fill-ghost-hover"
            >
              {name}
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}
