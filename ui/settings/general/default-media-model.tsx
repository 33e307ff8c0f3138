/*
 * Decides whether a default model row is shown for one kind of media, and fills it. The server
 * settings say whether the kind is allowed, the model list says what can be chosen, and the stored
 * preference can keep the row visible when nothing is left to choose.
 */
import { type MediaKind, makesMedia, useImageModels } from "../../client/media-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { usePrefSetting } from "../use-pref-setting.ts";
import { DefaultModelSetting } from "./default-model-setting.tsx";

/**
 * Sentence openings that the row's error completes with "the server default". The `Record` type
 * demands an entry for every `MediaKind`.
 */
const whatUsesIt: Record<MediaKind, string> = {
  image: "Your images use",
  video: "Your videos use",
  speech: "Your speech use",
  music: "Your music use",
  sound: "Your sound effects use",
};

/** Shown while the server makes this kind of media and there is something to choose, or was. */
export function DefaultMediaModel({ kind }: { kind: MediaKind }) {
  const { data: models = [], isSuccess } = useImageModels();
  const { settings } = useSettings();
  // Read here only to learn whether a choice exists; `DefaultModelSetting` reads the same
  // preference again to show and change it.
  const stored = usePrefSetting<string>(["models", kind]).value;
  const generation = settings?.imageGeneration;

  // Images need only `enabled`, videos also `videoEnabled`, and speech, music and sound all share
  // `audioEnabled`. While the settings are still loading, `generation` is undefined and the row
  // stays away.
  const isAllowed =
    generation?.enabled &&
    (kind === "image" || (kind === "video" ? generation.videoEnabled : generation.audioEnabled));
  const offered = models.filter((model) => !model.hidden && makesMedia(model, kind));
  // A stored choice keeps the row even with no models offered, so the person can still see and
  // change it. This return has to stay below the hooks, which must run on every render.
  if (!isAllowed || (offered.length === 0 && !stored)) return null;
  return (
    <DefaultModelSetting
      kind={kind}
      models={offered}
      isLoaded={isSuccess}
      serverDefault={settings?.models.defaults[kind]}
      providers={settings?.imageProviders ?? []}
      whatUsesIt={whatUsesIt[kind]}
    />
  );
}
