import { useMutation, useQuery } from "@tanstack/react-query";
import { defaultUserPrefs, type SidebarView, type UserPrefs } from "@velmora/protocol/prefs";
import { useCallback, useMemo, useState, useSyncExternalStore } from "react";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";
import { createSignal } from "./signal.ts";
import { setAtPath } from "./value-path.ts";

const cachedPrefs = () => queryClient.getQueryData<UserPrefs>(queryKeys.prefs);
const keepPrefs = (prefs: UserPrefs) => queryClient.setQueryData(queryKeys.prefs, prefs);

export function usePrefs() {
  const query = useQuery({
    queryKey: queryKeys.prefs,
    queryFn: () => rpcClient.call("prefs.get", {}),
  });
  return { ...query, prefs: query.data };
}

/** Shows the change at once; when the server refuses it, the preferences are fetched again. */
export function useSetPref() {
  return useMutation({
    mutationFn: (change: { path: string[]; value: unknown }) => rpcClient.call("prefs.set", change),
    onMutate: ({ path, value }) => {
      const prefs = cachedPrefs();
      if (prefs) keepPrefs(setAtPath(prefs, path, value));
      ownChangeMade();
    },
    onSuccess: keepPrefs,
    onError: () => void queryClient.invalidateQueries({ queryKey: queryKeys.prefs }),
  });
}

export function useResetPref() {
  return useMutation({
    mutationFn: (path: string[]) => rpcClient.call("prefs.reset", { path }),
    onSuccess: (prefs) => {
      keepPrefs(prefs);
      ownChangeMade();
    },
  });
}

// How often this window changed the preferences.
let ownChanges = 0;
const ownChange = createSignal();

function ownChangeMade(): void {
  ownChanges++;
  ownChange.emit();
}

/**
 * The preferences as of this window's last own change: what another window chooses, such as its
 * model, doesn't switch this one's.
 */
export function useOwnPrefs(): UserPrefs | undefined {
  usePrefs();
  const changes = useSyncExternalStore(ownChange.on, () => ownChanges);
  const [own, setOwn] = useState<{ changes: number; prefs: UserPrefs }>();
  const prefs = cachedPrefs();
  if (!prefs || own?.changes === changes) return own?.prefs;
  setOwn({ changes, prefs });
  return prefs;
}

/** How the person wants the sidebar's lists, and a function that changes some of it. */
export function useSidebarView() {
  const { prefs } = usePrefs();
  const { mutate } = useSetPref();
  const defaults = useMemo(() => defaultUserPrefs().sidebar, []);
  const set = useCallback(
    (patch: Partial<SidebarView>) => {
      for (const [field, value] of Object.entries(patch))
        mutate({ path: ["sidebar", field], value });
    },
    [mutate],
  );
  return { view: prefs?.sidebar ?? defaults, set };
}
