import type { SessionSnapshot } from "@velmora/protocol/domain";
import { useCallback, useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { shallow } from "zustand/vanilla/shallow";
import { rpcClient } from "../client/rpc-client.ts";
import { getTransport } from "../client/transport/get-transport.ts";
import { personLeft, unlocked } from "../client/window-signals.ts";
import { atMostEvery } from "./at-most-every.ts";
import type { SessionState } from "./session-state.ts";
import { SessionStoreRegistry } from "./session-store-registry.ts";

/** All conversations that are open in this window. */
export const sessionStores = new SessionStoreRegistry({
  rpc: () => rpcClient,
  onReconnect: (listener) => getTransport().onReconnect(listener),
});

personLeft.on(() => sessionStores.clear());
unlocked.on(() => sessionStores.reloadAll());

export const resetSessionFromSnapshot = (sessionId: string, snapshot: SessionSnapshot) =>
  sessionStores.resetFromSnapshot(sessionId, snapshot);

/** Models write a hundred pieces a second, and each redraws the page. */
const redrawMs = 50;

/** A conversation's state, kept fresh for as long as the component is mounted. */
export function useSessionState(sessionId: string): SessionState {
  const store = sessionStores.store(sessionId);
  useEffect(() => {
    sessionStores.retain(sessionId);
    return () => sessionStores.release(sessionId);
  }, [sessionId]);
  const subscribe = useCallback(
    (redraw: () => void) => {
      const { request, cancel } = atMostEvery(redrawMs, redraw);
      const unsubscribe = store.subscribe(request);
      return () => {
        unsubscribe();
        cancel();
      };
    },
    [store],
  );
  return useSyncExternalStore(subscribe, store.getState);
}

/**
 * What `select` makes of the state, worked out at most once per `delay` milliseconds however fast events
 * come. It keeps no store alive: another view must.
 */
export function useSessionSelector<Value>(
  sessionId: string,
  select: (state: SessionState) => Value,
  delay: number,
): Value {
  const store = sessionStores.store(sessionId);
  const [selected, setSelected] = useState(() => ({ store, value: select(store.getState()) }));
  // Another conversation shows at once, not after a delay.
  const current = selected.store === store ? selected : { store, value: select(store.getState()) };
  if (current !== selected) setSelected(current);

  const compute = useEffectEvent(() => {
    const value = select(store.getState());
    setSelected((previous) =>
      previous.store === store && shallow(previous.value, value) ? previous : { store, value },
    );
  });
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const unsubscribe = store.subscribe(() => {
      timer ??= setTimeout(() => {
        timer = undefined;
        compute();
      }, delay);
    });
    return () => {
      unsubscribe();
      clearTimeout(timer);
    };
  }, [store, delay]);
  return current.value;
}
