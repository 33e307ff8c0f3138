/*
 * Tells the person which macOS permissions are still lacking and offers a button to request each.
 * It draws nothing outside the desktop app, on another platform, before the status is known, or
 * once both permissions are there. Failed requests end up as error toasts.
 */
import type { ComputerPermission } from "@velmora/protocol/desktop-bridge";
import { refreshComputerAfter, useComputerStatus } from "../../client/computer-use.ts";
import { desktopBridge } from "../../client/platform.ts";
import { toastError } from "../../client/toast-error.ts";
import { Button } from "../../kit/button.tsx";

const names: Readonly<Record<ComputerPermission, string>> = {
  accessibility: "Accessibility",
  screenRecording: "Screen recording",
};

/** macOS asks the person itself before any program may see or use others. */
export function MacPermissionsNotice() {
  const status = useComputerStatus();
  const computer = desktopBridge?.computer;
  if (!computer || status?.platform !== "darwin") return null;
  // The order of this list is the order in the sentence and of the buttons. With both lacking, it
  // reads “Accessibility and Screen recording”.
  const missing = (["accessibility", "screenRecording"] as const).filter(
    (kind) => !status.permissions[kind],
  );
  // Serves twice: undefined means that nothing is lacking, and otherwise it decides which settings
  // the last button opens.
  const [first] = missing;
  if (!first) return null;
  return (
    <div className="flex flex-wrap items-center gap-2 rounded-md bg-warning-subtle px-3 py-2 text-warning-text">
      <span className="w-full">
        macOS needs {missing.map((kind) => names[kind]).join(" and ")} for Velmora before it can use
        apps.
      </span>
      {missing.map((kind) => (
        <Button
          key={kind}
          size="sm"
          onClick={() =>
            refreshComputerAfter(() => computer.requestPermission(kind)).catch(toastError)
          }
        >
          Grant {names[kind]}…
        </Button>
      ))}
      <Button
        size="sm"
        variant="ghost"
        onClick={() => computer.openPermissionSettings(first).catch(toastError)}
      >
        Open System Settings
      </Button>
    </div>
  );
}
