/*
 * Shows a switch for `lending` and sends each flip through `lend`, then `refresh`. While those
 * calls run, the switch shows the position asked for; afterwards it follows the `lending` prop
 * again.
 */
import { useState } from "react";
import { useAppInfo } from "../../client/app-info.ts";
import { coopActions } from "../../conversation/coop/coop-actions.ts";
import { reportCoopError } from "../../conversation/coop/report-coop-error.ts";
import { CoopSwitchRow } from "../coop-switch-row.tsx";

/** Lets the host's agent use this guest's own connectors, in this guest's turns alone. */
export function LendConnectorsToggle({
  sessionId,
  lending,
}: {
  sessionId: string;
  lending: boolean;
}) {
  const isWeb = useAppInfo().data?.surface === "web";
  // Null means no change is under way. False can't stand for that, since it is itself a request to
  // switch off.
  const [sending, setSending] = useState<boolean | null>(null);
  const change = async (on: boolean) => {
    const { lend, refresh } = coopActions(sessionId);
    setSending(on);
    try {
      await lend(on);
      // Awaited before `sending` is cleared, so the switch doesn't fall back to the old prop while
      // the refresh is still running.
      await refresh();
    } catch (error) {
      reportCoopError(sessionId, error);
    }
    // Reached after a reported failure too, which puts the switch back to `lending`.
    setSending(null);
  };
  return (
    <CoopSwitchRow
      label="Use my connectors in my turns"
      description={
        isWeb
          ? "Your own connectors on your server. Each call asks you first."
          : "Each call asks you first. They run on this computer."
      }
      checked={sending ?? lending}
      onChange={change}
    />
  );
}
