/*
 * Offers one of two ways out of a forgotten lock: removing it through the system's own
 * confirmation, or deleting its file by hand. On mount it asks the desktop app which one applies
 * and where the data folder is. A removal that proves unavailable switches from the first way to
 * the second.
 */
import { Fingerprint } from "lucide-react";
import { useEffect, useState } from "react";
import { desktopBridge } from "../../client/platform.ts";
import { Button } from "../../kit/button.tsx";
import { ErrorText } from "./error-text.tsx";

/** The way out for a person who forgot their PIN or password. */
export function LockRecovery({ noun }: { noun: string }) {
  // Undefined means not known yet. Nothing is drawn until then, so the manual steps don't flash up
  // before the button.
  const [canUseSystem, setCanUseSystem] = useState<boolean>();
  const [dataFolder, setDataFolder] = useState<string>();
  const [error, setError] = useState<string>();

  useEffect(() => {
    // Promise.resolve also covers a missing bridge: undefined becomes false, as a failed question
    // does.
    Promise.resolve(desktopBridge?.lock.canUseSystem()).then(
      (can) => setCanUseSystem(can ?? false),
      () => setCanUseSystem(false),
    );
    // Asked separately, so a failure here costs only the exact path; the text then says "Velmora’s
    // data folder".
    Promise.resolve(desktopBridge?.system.get()).then(
      (system) => setDataFolder(system?.dataFolder),
      () => {},
    );
  }, []);

  const remove = async () => {
    setError(undefined);
    // A rejected call counts as "unavailable" and so leads to the manual steps instead of an
    // unhandled rejection.
    const outcome = await desktopBridge?.lock.removeWithSystem().catch(() => "unavailable");
    if (outcome === "cancelled") setError("Touch ID didn’t confirm it. The lock stays.");
    if (outcome === "unavailable") setCanUseSystem(false);
  };

  if (canUseSystem === undefined) return null;
  if (!canUseSystem)
    return (
      <p className="max-w-112 text-balance">
        Quit Velmora, delete <code className="font-mono text-sm">screen-lock.json</code> in{" "}
        {dataFolder ? (
          <code className="font-mono text-sm">{dataFolder}</code>
        ) : (
          "Velmora’s data folder"
        )}
        , then open Velmora again. Your chats and settings stay as they are.
      </p>
    );
  return (
    <div className="flex max-w-112 flex-col items-center gap-3">
      <p className="text-balance">
        Remove the lock with Touch ID. Your chats and settings stay as they are; you can set a new{" "}
        {noun} in Settings.
      </p>
      <Button leadingIcon={Fingerprint} onClick={() => void remove()}>
        Remove lock with Touch ID
      </Button>
      <ErrorText message={error} />
    </div>
  );
}
