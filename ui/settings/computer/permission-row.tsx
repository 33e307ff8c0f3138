/*
 * Shows whether one macOS permission is granted and, while it isn't, offers to request it or to
 * open the system's settings. Both presses go through the same `run`, so the row has one error
 * line for them. Only the request is wrapped in `refreshComputerAfter`.
 */
import type { ComputerPermission } from "@velmora/protocol/desktop-bridge";
import { refreshComputerAfter } from "../../client/computer-use.ts";
import { desktopBridge } from "../../client/platform.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { SettingRow } from "../setting-row.tsx";

/**
 * Setting ids by permission kind; a new kind needs an entry here for its row to have an id.
 */
const rows = {
  accessibility: "system.computerAccessibility",
  screenRecording: "system.computerScreen",
};

interface PermissionRowProps {
  kind: ComputerPermission;
  granted: boolean;
}

/** Something that macOS allows apps one by one. */
export function PermissionRow({ kind, granted }: PermissionRowProps) {
  const { error, run } = useActionError();
  // May be undefined; the optional calls below then ask for nothing and raise no error.
  const computer = desktopBridge?.computer;
  return (
    <SettingRow
      id={rows[kind]}
      error={error}
      detail={<p className="text-sm text-secondary">{granted ? "Granted" : "Not granted"}</p>}
    >
      {!granted && (
        <div className="flex flex-wrap gap-2">
          <Button
            onClick={() =>
              run(() => refreshComputerAfter(async () => computer?.requestPermission(kind)))
            }
          >
            Grant…
          </Button>
          <Button onClick={() => run(() => computer?.openPermissionSettings(kind))}>
            Open System Settings
          </Button>
        </div>
      )}
    </SettingRow>
  );
}
