import { PROVIDER_LABELS, type ProviderStatus } from "@velmora/protocol/models";
import type { ProviderConfig, SettingsSchema } from "@velmora/protocol/settings";
import { Ellipsis, Pencil, RefreshCw, Share2, Trash2 } from "lucide-react";
import { useState } from "react";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Badge } from "../../../kit/badge.tsx";
import { classNames } from "../../../kit/class-names.ts";
import { IconButton } from "../../../kit/icon-button.tsx";
import { SETTING_LIST_ROW_CLASS } from "../../../kit/icon-tile.tsx";
import { MenuContent, MenuItem, MenuRoot, MenuSeparator, MenuTrigger } from "../../../kit/menu.tsx";
import { Switch } from "../../../kit/switch.tsx";
import { providerDetails } from "./provider-details.ts";
import { providerStatus } from "./provider-health.ts";
import { ProviderHealthDot } from "./provider-health-dot.tsx";
import { ProviderTypeIcon } from "./provider-type-icon.tsx";
import { RemoveProviderDialog } from "./remove-provider-dialog.tsx";
import { ShareProviderDialog } from "./shares/share-provider-dialog.tsx";
import { canShareProvider } from "./shares/share-request.ts";
import { useProviderIdentity } from "./use-provider-identity.ts";

interface ProviderRowProps {
  config: ProviderConfig;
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
  const isOn = config.enabled;
  const identity = useProviderIdentity(config);
  const sharing = useDialogState();
  const isKnown = Object.hasOwn(PROVIDER_LABELS, type);

  const refresh = () => rpcClient.call("providers.refresh", { id }).catch(toastError);
  const enable = async (on: boolean) => {
    try {
      // Others may have changed the list since it was drawn.
      const { effective } = await rpcClient.call("settings.get", {});
      const place = (effective as SettingsSchema).providers.findIndex((one) => one.id === id);
      if (place < 0) return;
      const path = ["providers", String(place), "enabled"];
      await rpcClient.call("settings.set", { path, value: on });
      refresh();
    } catch (error) {
      toastError(error);
    }
  };
  const check = async () => {
    setChecking(true);
    await refresh();
    setChecking(false);
  };

  return (
    <div className={SETTING_LIST_ROW_CLASS}>
      <ProviderTypeIcon type={type}>
        <ProviderHealthDot health={providerStatus(isOn, status)} checking={checking} />
      </ProviderTypeIcon>
      <div className={classNames("min-w-0 flex-1", !isOn && "opacity-60")}>
        <div className="flex min-w-0 items-center gap-2">
          <span className="truncate font-name">{name}</span>
          <Badge>{isKnown ? PROVIDER_LABELS[type] : type}</Badge>
        </div>
        <p className="text-sm wrap-anywhere text-muted">
          {providerDetails(identity, config, status, keyHint)}
        </p>
        {isOn && status?.error && <p className="text-sm text-danger-text">{status.error}</p>}
        {isOn &&
          status?.warnings.map((warning) => (
            <p key={warning} className="text-sm text-warning-text">
              {warning}
            </p>
          ))}
      </div>
      <Switch aria-label={`Enable ${name}`} checked={isOn} onCheckedChange={enable} />
      <MenuRoot>
        <MenuTrigger
          render={<IconButton icon={Ellipsis} label={`${name} options`} tooltip="none" />}
        />
        <MenuContent align="end">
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
        </MenuContent>
      </MenuRoot>
      {sharing.key > 0 && (
        <ShareProviderDialog
          key={sharing.key}
          config={config}
          open={sharing.open}
          onOpenChange={sharing.onOpenChange}
        />
      )}
      <RemoveProviderDialog config={config} open={removing} onOpenChange={setRemoving} />
    </div>
  );
}
