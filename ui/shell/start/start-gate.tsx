import { type ReactNode, useEffect } from "react";
import { queryClient } from "../../client/query-client.ts";
import { useAutoLock } from "../../client/use-auto-lock.ts";
import { personLeft } from "../../client/window-signals.ts";
import { ConnectionChooser } from "./connection-chooser.tsx";
import { openGate, useGate } from "./gate.ts";
import { LockScreen } from "./lock-screen.tsx";
import { StartScreen } from "./start-screen.tsx";
import { useDeviceRegistration } from "./use-device-registration.ts";

/** Shows the app to whoever is signed in, and everybody else the way to it. */
export function StartGate({ children }: { children: ReactNode }) {
  const { state, lock, connection, changingConnection } = useGate();
  const isLocked = lock?.locked ?? false;
  const isIn = state.name === "app";

  useEffect(openGate, []);
  useEffect(() => {
    if (isIn) return;
    // After the pages are gone, so that none of them fetches anything again.
    queryClient.clear();
    personLeft.emit();
  }, [isIn]);
  useAutoLock(lock?.enabled ? lock.autoLockMinutes : 0, isIn && !isLocked);
  useDeviceRegistration(isIn && !isLocked);

  if (lock && isLocked)
    return <LockScreen status={lock} name={isIn ? state.user.name : undefined} />;
  if (isIn) return children;
  if (state.name === "connection" || changingConnection)
    return <ConnectionChooser initialUrl={connection?.serverUrl ?? undefined} />;
  return <StartScreen state={state} />;
}
