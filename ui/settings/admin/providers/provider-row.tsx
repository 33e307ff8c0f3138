/*
 * Shows one configured provider with its health, details, on-off switch and a menu of actions.
 * What is displayed comes from the `config` and `status` props; the row itself only remembers a
 * running check and which dialogs are open. Switching and testing both end in `refresh`, which
 * asks the backend to check the provider again, and editing is left to the parent.
 */
import { PROVIDER_LABELS, type ProviderStatus } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { Pencil, RefreshCw, Share2, Trash2 } from "lucide-react";
import { useState } from "react";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { MenuItem, MenuSeparator } from "../../../kit/menu.tsx";
import { OptionsMenu } from "../../../kit/options-menu.tsx";
import { HealthDot } from "../../servers/health-dot.tsx";
import { ServerRow } from "../../servers/server-row.tsx";
import { enableProvider } from "./enable-provider.ts";
import { providerDetails } from "./provider-details.ts";
import { providerStatus } from "./provider-health.ts";
import { ProviderTypeIcon } from "./provider-type-icon.tsx";
import { RemoveProviderDialog } from "./remove-provider-dialog.tsx";
import { ShareProviderDialog } from "./shares/share-provider-dialog.tsx";
import { canShareProvider } from "./shares/share-request.ts";
import { useProviderIdentity } from "./use-provider-identity.ts";

interface ProviderRowProps {
  config: ProviderConfig;
  /**
   * Missing while nothing is known about the provider, which the health dot shows as "Not checked
   * yet".
   */
  status?: ProviderStatus;
  keyHint?: string;
  onEdit: () => void;
}

/** Signed in to rather than configured. */
const notEditable: readonly string[] = ["chatgpt", "copilot", "claude-code", "shared"];

export function ProviderRow({ config, status, keyHint, onEdit }: ProviderRowProps) {
  const { id, name, type } = config;
  const [checking, setChecking] = useState(false);
  const [removing, setRemoving] = useState(false);
  // Also gates errors and warnings, so a provider that was switched off doesn't keep showing
  // trouble from an earlier check.
  const isOn = config.enabled;
  const identity = useProviderIdentity(config);
  // The share dialog isn't mounted while `sharing.key` is 0. A new key makes React mount it
  // afresh, so nothing from an earlier opening is left in it.
  const sharing = useDialogState();
  // A config can name a type this list lacks. The badge then shows the raw type and Edit is
  // hidden, but the provider can still be removed.
  const isKnown = Object.hasOwn(PROVIDER_LABELS, type);

  // Failures end in `toastError` here, so callers can await this without a catch of their own.
  const refresh = () => rpcClient.call("providers.refresh", { id }).catch(toastError);
  // Refreshes only when the switch went through, whether it was turned on or off. `checking` isn't
  // set, so no spinner appears.
  const enable = async (on: boolean) => {
    if (await enableProvider("providers", id, on)) await refresh();
  };
  // Relies on `refresh` catching a failed call; a rejection would skip the last line and leave the
  // spinner turning.
  const check = async () => {
    setChecking(true);
    await refresh();
    setChecking(false);
  };

  return (
    <ServerRow
      tile={
        <ProviderTypeIcon type={type}>
          <HealthDot health={providerStatus(isOn, status)} checking={checking} />
        </ProviderTypeIcon>
      }
      name={name}
      badge={isKnown ? PROVIDER_LABELS[type] : type}
      dimmed={!isOn}
      details={[providerDetails(identity, config, status, keyHint)]}
      error={isOn ? status?.error : undefined}
      warnings={isOn ? status?.warnings : undefined}
      switchLabel={`Enable ${name}`}
      isOn={isOn}
      onSwitch={enable}
    >
      <OptionsMenu label={`${name} options`}>
        <MenuItem icon={RefreshCw} disabled={!isOn} onClick={check}>
          Test connection
        </MenuItem>
        {canShareProvider(config) && (
          <MenuItem icon={Share2} disabled={!isOn} onClick={sharing.show}>
            Share…
          </MenuItem>
        )}
        {isKnown && !notEditable.includes(type) && (
          <MenuItem icon={Pencil} onClick={onEdit}>
            Edit
          </MenuItem>
        )}
        <MenuSeparator />
        <MenuItem icon={Trash2} danger onClick={() => setRemoving(true)}>
          Remove
        </MenuItem>
      </OptionsMenu>
      {sharing.key > 0 && (
        <ShareProviderDialog
          key={sharing.key}
          config={config}
          open={sharing.open}
          onOpenChange={sharing.onOpenChange}
        />
      )}
      <RemoveProviderDialog config={config} open={removing} onOpenChange={setRemoving} />
    </ServerRow>
  );
}
