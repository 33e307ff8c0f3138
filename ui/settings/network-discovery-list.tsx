/*
 * Lists the servers that the desktop app's discovery reports, and passes the address of the one
 * clicked to `onPick`. `useNetworkScan` starts one scan on mount and adds servers as they are
 * reported, so rows appear while the search is still running. Without the desktop bridge nothing
 * is drawn.
 */
import type { FoundServer } from "@velmora/protocol/connection";
import { useEffect, useState } from "react";
import { desktopBridge } from "../client/platform.ts";
import { Spinner } from "../kit/spinner.tsx";

export interface NetworkDiscoveryListProps {
  disabled?: boolean;
  onPick: (url: string) => void;
}

/** The servers that the desktop app finds on the local network; nothing once it found none. */
export function NetworkDiscoveryList({ disabled = false, onPick }: NetworkDiscoveryListProps) {
  const { servers, isSearching } = useNetworkScan();
  // The heading stays during the search even with no results yet, and disappears only when the
  // search ends with none.
  if (!isSearching && !servers.length) return null;
  return (
    <section aria-label="Found on your network" className="flex flex-col gap-1">
      <div className="flex min-h-5 items-center justify-between gap-2 text-sm text-muted">
        <h2>Found on your network</h2>
        {isSearching && (
          <span role="status" className="flex items-center gap-1.5">
            <Spinner /> Searching…
          </span>
        )}
      </div>
      {servers.map((server) => (
        <button
          key={server.url}
          type="button"
          disabled={disabled}
          onClick={() => onPick(server.url)}
          className="-mx-2 rounded-md px-2 py-1.5 text-left transition-colors hover:bg-fill-ghost-hover disabled:pointer-events-none disabled:opacity-40"
        >
          <span className="block font-name">{server.name ?? server.host}</span>
          <span className="block text-sm text-muted">{detailOf(server)}</span>
        </button>
      ))}
    </section>
  );
}

/**
 * The host is listed only when a name already serves as the heading. Name "Den", host "den.local"
 * and version "1.2" give "den.local · Velmora 1.2"; with neither name nor version, the address is
 * shown.
 */
function detailOf({ name, host, version, url }: FoundServer): string {
  const details = [name && host, version && `Velmora ${version}`].filter(Boolean);
  return details.join(" · ") || url;
}

function useNetworkScan() {
  const [servers, setServers] = useState<readonly FoundServer[]>([]);
  // Starts as true only where discovery exists, so elsewhere the section doesn't flash up on the
  // first render.
  const [isSearching, setIsSearching] = useState(Boolean(desktopBridge?.discovery));
  useEffect(() => {
    let isShown = true;
    const found = (server: FoundServer) => {
      if (!isShown) return;
      // Uses the updater form because the callback belongs to the first render and would otherwise
      // see an empty list each time. A server reported twice under one address returns the same
      // array, so it gets no second row.
      setServers((known) =>
        known.some(({ url }) => url === server.url) ? known : [...known, server],
      );
    };
    // A scan that fails has found what it has found.
    Promise.resolve(desktopBridge?.discovery?.scan(found))
      .catch(() => {})
      .finally(() => isShown && setIsSearching(false));
    // This doesn't stop the scan; it only makes later reports and its end have no effect on the
    // state.
    return () => {
      isShown = false;
    };
  }, []);
  return { servers, isSearching };
}
