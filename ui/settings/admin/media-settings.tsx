/*
 * Builds the admin page for media: detected servers, the configured image providers, models and
 * generation settings. Provider rows combine three sources: the config from the settings, the
 * status matched by provider id, and a key hint from the secrets. One dialog serves both adding
 * and editing, and another shows the workflows of the provider they were opened for.
 */
import type { ImageProviderConfig } from "@velmora/protocol/images";
import { Plus } from "lucide-react";
import { useState } from "react";
import { useImageProvidersStatus } from "../../client/media-queries.ts";
import { useSecrets } from "../../client/secret-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { storedKeyHint } from "../../client/stored-key-hint.ts";
import { Button } from "../../kit/button.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { DetectedMediaServers } from "./media/detected-media-servers.tsx";
import { MediaGenerationSettings } from "./media/media-generation-settings.tsx";
import { MediaProviderDialog } from "./media/media-provider-dialog.tsx";
import { MediaProviderRow } from "./media/media-provider-row.tsx";
import { MediaModelsSection } from "./media/models/media-models-section.tsx";
import { ComfyWorkflowsDialog } from "./media/workflows/comfy-workflows-dialog.tsx";
import { useDialogRequest } from "./providers/use-dialog-request.ts";

/** Where pictures, clips and sounds come from, for everybody, and how many people may have. */
export function MediaSettings() {
  const { settings } = useSettings();
  const { data: statuses } = useImageProvidersStatus();
  const { data: secrets } = useSecrets();
  // show(config) opens the dialog to edit that provider, and show() opens it for a new one. The
  // key goes on the dialog, so a changed key mounts it afresh and drops whatever was typed before.
  const { key, request, show, ...dialog } = useDialogRequest<ImageProviderConfig>();
  const [workflowsOf, setWorkflowsOf] = useState<string>();
  // Kept apart from the id, so that closing changes only this flag. The dialog stays mounted with
  // its provider and can close by itself instead of vanishing.
  const [areWorkflowsOpen, setAreWorkflowsOpen] = useState(false);
  // Empty until the settings have loaded, so the page can render its other sections meanwhile.
  const providers = settings?.imageProviders ?? [];
  // Found by id in the current settings, so an open dialog gets the provider's latest config. Once
  // the provider is removed there is no match, and the dialog goes away with it.
  const comfy = providers.find(({ id }) => id === workflowsOf);
  const { label, description } = settingMeta("imageProviders.list");
  return (
    <>
      <DetectedMediaServers />
      <SettingsSection id="imageProviders.list" title={label} description={description}>
        {providers.map((config) => (
          <MediaProviderRow
            key={config.id}
            config={config}
            status={statuses?.find(({ providerId }) => providerId === config.id)}
            keyHint={storedKeyHint(config.apiKey, secrets)}
            onEdit={() => show(config)}
            onWorkflows={() => {
              // Both are needed: the id picks the provider, and the flag opens the dialog, also
              // when the same provider is picked again.
              setWorkflowsOf(config.id);
              setAreWorkflowsOpen(true);
            }}
          />
        ))}
        <SettingRow id="imageProviders.add">
          <Button leadingIcon={Plus} onClick={() => show()}>
            Add image provider
          </Button>
        </SettingRow>
      </SettingsSection>
      <MediaModelsSection />
      <MediaGenerationSettings />
      <MediaProviderDialog key={key} {...dialog} existing={request} />
      {comfy && (
        <ComfyWorkflowsDialog
          provider={comfy}
          open={areWorkflowsOpen}
          onOpenChange={setAreWorkflowsOpen}
        />
      )}
    </>
  );
}
