/*
 * Lists the folders of an SSH host through `ssh.browse` while its view is open. Opening runs
 * lendSshHost before it lists the start folder; browse lists another path without that step.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { lendSshHost } from "../../client/lend-ssh-host.ts";
import { rpcClient } from "../../client/rpc-client.ts";

export interface RemoteListing {
  readonly path: string;
  /** The home folder of who signs in there. */
  readonly home: string;
  readonly dirs: readonly string[];
}

/** The folders of an SSH host, one folder at a time; only the latest request counts. */
export function useRemoteListing(open: boolean, host: string, start: string | undefined) {
  const [listing, setListing] = useState<RemoteListing | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [loading, setLoading] = useState(false);
  const requests = useRef(0);

  const list = useCallback(
    async (path: string | undefined, prepare?: () => Promise<void>) => {
      // If request 2 starts while 1 is still under way, the counter reads 2, and 1 may no longer
      // set the listing, the error or the loading flag.
      const request = ++requests.current;
      setLoading(true);
      setError(null);
      try {
        await prepare?.();
        // An undefined or empty path is left out of the call.
        const answer = await rpcClient.call("ssh.browse", { host, ...(path && { path }) });
        if (request === requests.current) setListing(answer);
      } catch (failure) {
        if (request === requests.current) setError(describeError(failure).message);
      }
      if (request === requests.current) setLoading(false);
    },
    [host],
  );
  useEffect(() => {
    if (!open) return;
    void list(start, () => lendSshHost(host));
    // Closing the view or changing the host makes the request under way stale; its answer would
    // otherwise show up in the next listing.
    return () => {
      requests.current++;
    };
  }, [open, host, start, list]);

  return { listing, error, setError, loading, browse: (path: string) => list(path) };
}
