/*
 * Builds the settings section for media models: first a default-model choice per kind, then a
 * table of models per provider. Both start from the same list without personal models, but the
 * choices leave hidden models out while the tables keep them. Whether the app can make videos and
 * sounds decides which kinds get a choice.
 */
import {
  useAudioGenerationAvailable,
  useVideoGenerationAvailable,
} from "../../../../client/app-info.ts";
import { type MediaKind, makesMedia, useImageModels } from "../../../../client/media-queries.ts";
import { useSettings } from "../../../../client/settings-queries.ts";
import { settingMeta } from "../../../setting-meta.ts";
import { SettingsSection } from "../../../settings-section.tsx";
import { EveryonesModelSetting } from "../../everyones-model-setting.tsx";
import { MediaProviderModelsTable } from "./media-provider-models-table.tsx";

/** What uses a kind's default model. */
const users: Record<MediaKind, string> = {
  image: "Images",
  video: "Videos",
  speech: "Speech and voice-overs",
  music: "Songs and music",
  sound: "Sound effects",
};

/** The models that make pictures, clips and sounds, and which of them people get. */
export function MediaModelsSection() {
  const { settings } = useSettings();
  const { data } = useImageModels();
  const makesVideos = useVideoGenerationAvailable();
  const makesSounds = useAudioGenerationAvailable();
  const { label, description } = settingMeta("imageModels.list");
  if (!settings) return null;

  // Stays undefined until the models are loaded. That differs from an empty list, for which alone
  // the hint about connecting a provider appears.
  const models = data?.filter(({ personal }) => !personal);
  const visible = models?.filter(({ hidden }) => !hidden);
  // Provider names by id; a table whose provider isn't in the settings has the id as its heading.
  const names = new Map(settings.imageProviders.map(({ id, name }) => [id, name]));
  // A sound kind shows when a visible model makes it or a default is still set for it. The second
  // case keeps the setting in reach after its model has gone or been hidden, so that another can
  // be chosen.
  const soundKinds = (["speech", "music", "sound"] as const).filter(
    (kind) => settings.models.defaults[kind] || visible?.some((model) => makesMedia(model, kind)),
  );
  // The image choice is there in any case, even when no model makes images.
  const kinds: MediaKind[] = [
    "image",
    ...(makesVideos ? (["video"] as const) : []),
    ...(makesSounds ? soundKinds : []),
  ];
  return (
    <SettingsSection id="imageModels.list" title={label} description={description}>
      {kinds.map((kind) => (
        <EveryonesModelSetting
          key={kind}
          id={`models.defaults.${kind}`}
          unsetLabel="First available model"
          goneText={`This model is no longer available. ${users[kind]} use the first available model until you choose another.`}
          models={visible?.filter((model) => makesMedia(model, kind))}
          providerNames={names}
        />
      ))}
      {models?.length === 0 && (
        <p className="text-muted">
          Models appear here once an image, video or audio provider is connected.
        </p>
      )}
      {[...Map.groupBy(models ?? [], ({ providerId }) => providerId)].map(([id, members]) => (
        <MediaProviderModelsTable
          key={id}
          name={names.get(id) ?? id}
          models={members}
          settings={settings}
        />
      ))}
    </SettingsSection>
  );
}
