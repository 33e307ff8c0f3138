/*
 * Combines the sessions chosen to keep the computer awake with their current status, and sends the
 * desktop shell the ids that count right now. The outer component looks after the choice and
 * reports an empty one; the inner one is mounted only while something is chosen and reports the
 * rest.
 */
import type { DesktopBridge } from "@velmora/protocol/desktop-bridge";
import { useEffect } from "react";
import { keepAwake, useKeptAwake } from "../client/keep-awake.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useSessions } from "../client/session-queries.ts";

/** Tells the desktop shell which running sessions keep the computer from sleeping. */
export function KeepAwakeSync({ bridge }: { bridge: DesktopBridge }) {
  const chosen = useKeptAwake();
  useEffect(() => {
    // Browsers send `storage` events to the other windows, so this is how a choice made elsewhere
    // arrives.
    addEventListener("storage", keepAwake.onStorage);
    // A removed session gives up its choice, which would otherwise outlive it.
    const stop = rpcClient.on("sessions.removed", ({ id }) => keepAwake.set(id, false));
    return () => {
      removeEventListener("storage", keepAwake.onStorage);
      stop();
    };
  }, []);
  useEffect(() => {
    // The inner component is gone by now, so the empty list has to be sent from here.
    if (chosen.length === 0) bridge.keepAwake.set([]);
  }, [chosen, bridge]);
  // Only then is the list of sessions needed.
  return chosen.length > 0 && <KeepAwakeBridge bridge={bridge} chosen={chosen} />;
}

function KeepAwakeBridge({ bridge, chosen }: { bridge: DesktopBridge; chosen: readonly string[] }) {
  const { data: sessions = [] } = useSessions({ mode: "code" });
  // Joined into one string such as "a,b" because effects compare arrays by identity: a fresh array
  // would be sent on every render, an equal string is not.
  const running = sessions
    .filter(({ id, status }) => chosen.includes(id) && /^(?:running|waiting)$/.test(status))
    .map(({ id }) => id)
    .join();
  useEffect(() => {
    // Splitting an empty string gives one empty id, not an empty list, hence the check.
    bridge.keepAwake.set(running ? running.split(",") : []);
  }, [bridge, running]);
  return null;
}
