/*
 * Lays out the developer page: the request inspector, the connector logs, the dictation switch and
 * a button that reloads connectors and extensions. The sections fetch their own data and share no
 * state here.
 */
import { toast } from "sonner";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { Button } from "../../kit/button.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { ConnectorLogsSection } from "./developer/connector-logs-section.tsx";
import { DictationEngineSection } from "./developer/dictation-engine-section.tsx";
import { RequestInspectorSection } from "./developer/request-inspector-section.tsx";

/**
 * Catches its own failure and shows it as a toast, so the button can call it without handling a
 * rejected promise. The success toast waits for the backend's reply.
 */
async function reload(): Promise<void> {
  try {
    await rpcClient.call("developer.reload", {});
    toast.success("Reconnecting connectors and reading extensions again.");
  } catch (error) {
    toastError(error);
  }
}

export function DeveloperSettings() {
  return (
    <>
      <RequestInspectorSection />
      <ConnectorLogsSection />
      <DictationEngineSection />
      <SettingsSection title="Reload">
        <SettingRow id="developer.reload">
          <Button size="sm" onClick={reload}>
            Reload
          </Button>
        </SettingRow>
      </SettingsSection>
    </>
  );
}
