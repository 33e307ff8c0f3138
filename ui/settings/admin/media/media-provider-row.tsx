/*
 * Renders one media provider as a server row with its health, details, switch and options menu.
 * Config and status come in as props, while the row itself tracks whether a check is running and
 * whether the removal dialog is open. Switching the provider on can lead straight into the same
 * connection check that the menu starts. Editing and workflows are left to the parent through
 * callbacks.
 */
import type { ImageProviderConfig } from "@velmora/protocol/images";
import type { ProviderStatus } from "@velmora/protocol/models";
import { Cloud, Pencil, RefreshCw, Server, Trash2, Workflow } from "lucide-react";
import { useState } from "react";
import { pluralCount } from "../../../client/plural-count.ts";
import { queryClient } from "../../../client/query-client.ts";
import { detectedImageProvidersKey, queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useSettings } from "../../../client/settings-queries.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { IconTile } from "../../../kit/icon-tile.tsx";
import { MenuItem, MenuSeparator } from "../../../kit/menu.tsx";
import { OptionsMenu } from "../../../kit/options-menu.tsx";
import { HealthDot } from "../../servers/health-dot.tsx";
import { ServerRow } from "../../servers/server-row.tsx";
import { withoutScheme } from "../../servers/without-scheme.ts";
import { enableProvider } from "../providers/enable-provider.ts";
import { providerStatus } from "../providers/provider-health.ts";
import { presetOfMediaProvider } from "./media-draft.ts";
import { isOwnServer } from "./media-preset-chooser.tsx";

interface MediaProviderRowProps {
  config: ImageProviderConfig;
  status?: ProviderStatus;
  /**
   * Shown as a detail after the word "Key"; when absent, that detail is left out.
   */
  keyHint?: string;
  onEdit: () => void;
  onWorkflows: () => void;
}

export function MediaProviderRow(props: MediaProviderRowProps) {
  const { config, status, keyHint, onEdit, onWorkflows } = props;
  const { id, name, type, enabled } = config;
  const { settings } = useSettings();
  const [checking, setChecking] = useState(false);
  const [removing, setRemoving] = useState(false);
  const { run } = useActionError({ toast: true });
  const preset = presetOfMediaProvider(config);

  // A failed call ends in a toast through the `catch`, so the line that clears `checking` is
  // reached then too and the dot doesn't stay busy.
  const check = async () => {
    setChecking(true);
    await rpcClient.call("imageProviders.refresh", { id }).catch(toastError);
    setChecking(false);
  };
  const enable = async (on: boolean) => {
    // The check waits for the switch to be stored and follows only a truthy result, so a provider
    // that couldn't be enabled isn't tested.
    if (await enableProvider("imageProviders", id, on)) await check();
  };
  const remove = () =>
    run(async () => {
      // Awaited before the loop: if the removal fails, the throw skips the invalidations and the
      // cached secrets and detected providers stay as they are. The invalidations themselves
      // aren't awaited, so `run` ends without waiting for the refetches.
      await rpcClient.call("imageProviders.remove", { id });
      for (const queryKey of [queryKeys.secrets, detectedImageProvidersKey])
        queryClient.invalidateQueries({ queryKey });
    });

  // Latency and model count show only for a provider that is enabled, has been checked and came
  // back ok. Otherwise this is undefined and both details drop out, so numbers from before it was
  // switched off don't linger.
  const healthy = enabled && status?.checkedAt && status.ok ? status : undefined;
  const partner = config.sharesGpuWith;
  // Looks the partner up in `providers`, not in `imageProviders`, and falls back to the raw id
  // when it isn't found or the settings aren't loaded yet. With no partner the whole detail is
  // dropped below, so the name isn't used.
  const partnerName = settings?.providers.find((each) => each.id === partner)?.name ?? partner;
  return (
    <ServerRow
      tile={
        <IconTile icon={isOwnServer(preset) ? Server : Cloud}>
          <HealthDot health={providerStatus(enabled, status)} checking={checking} />
        </IconTile>
      }
      name={name}
      badge={preset.label === name ? undefined : preset.label}
      dimmed={!enabled}
      details={[
        withoutScheme(config.baseUrl),
        typeof healthy?.latencyMs === "number" && `${Math.round(healthy.latencyMs)} ms`,
        healthy && pluralCount(healthy.modelCount, "model"),
        partner && `Shares a GPU with ${partnerName}`,
        keyHint && `Key ${keyHint}`,
      ]}
      error={enabled ? status?.error : undefined}
      warnings={enabled ? status?.warnings : undefined}
      switchLabel={`Enable ${name}`}
      isOn={enabled}
      onSwitch={enable}
    >
      <OptionsMenu label={`${name} options`}>
        <MenuItem icon={RefreshCw} disabled={!enabled} onClick={check}>
          Test connection
        </MenuItem>
        {type === "comfyui" && (
          <MenuItem icon={Workflow} onClick={onWorkflows}>
            Workflows…
          </MenuItem>
        )}
        <MenuItem icon={Pencil} onClick={onEdit}>
          Edit
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={Trash2} danger onClick={() => setRemoving(true)}>
          Remove
        </MenuItem>
      </OptionsMenu>
      <ConfirmDialog
        open={removing}
        onOpenChange={setRemoving}
        title={`Remove ${name}?`}
        description="Its models leave the image model picker and its stored API key is deleted. Images it already made stay in their chats."
        confirmLabel="Remove"
        onConfirm={remove}
      />
    </ServerRow>
  );
}
