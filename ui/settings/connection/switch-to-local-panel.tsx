/*
 * Confirms and carries out the switch from a server to this computer. A failure is shown in the
 * panel and makes the buttons usable again, so the person can retry or cancel.
 */
import { useState } from "react";
import { switchConnection } from "../../client/auth-flows.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";

interface SwitchToLocalPanelProps {
  /**
   * Undefined or empty makes the text say "the server" instead.
   */
  host: string | undefined;
  onCancel: () => void;
}

export function SwitchToLocalPanel({ host, onCancel }: SwitchToLocalPanelProps) {
  const { error, run } = useActionError();
  // Also disables Cancel, so the panel can't be dismissed by it during a switch.
  const [running, setRunning] = useState(false);
  // `run` gives a falsy result on failure, and only then is `running` cleared; after a success the
  // button keeps loading until the reload.
  const change = async () => {
    setRunning(true);
    // When it works, every window reloads.
    if (!(await run(() => switchConnection({ mode: "local" })))) setRunning(false);
  };
  return (
    <div className="flex flex-col gap-3">
      <p>
        {`This app logs out of ${host || "the server"} and runs Velmora itself. Your chats on the server stay there; switch back any time.`}
      </p>
      {error && (
        <p role="alert" className="text-sm text-danger-text">
          {error}
        </p>
      )}
      <div className="flex justify-end gap-2">
        <Button disabled={running} onClick={onCancel}>
          Cancel
        </Button>
        <Button variant="primary" loading={running} onClick={change}>
          Switch to this computer
        </Button>
      </div>
    </div>
  );
}
