import type { ImageModelInfo } from "@velmora/protocol/images";
import { isImageModel, isVideoModel, useImageModels } from "../../client/media-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { usePrefSetting } from "../use-pref-setting.ts";
import { DefaultModelSetting } from "./default-model-setting.tsx";

type MediaKind = "image" | "video" | "speech" | "music" | "sound";

const whatUsesIt: Record<MediaKind, string> = {
  image: "Your images use",
  video: "Your videos use",
  speech: "Your speech use",
  music: "Your music use",
  sound: "Your sound effects use",
};

const makes = (model: ImageModelInfo, kind: MediaKind): boolean => {
  if (kind === "image") return isImageModel(model);
  if (kind === "video") return isVideoModel(model);
  return model.capabilities.audio?.kinds.includes(kind) ?? false;
};

/** Shown while the server makes this kind of media and there is something to choose, or was. */
export function DefaultMediaModel({ kind }: { kind: MediaKind }) {
  const { data: models = [], isSuccess } = useImageModels();
  const { settings } = useSettings();
  const stored = usePrefSetting<string>(["models", kind]).value;
  const generation = settings?.imageGeneration;

  const isAllowed =
    generation?.enabled &&
    (kind === "image" || (kind === "video" ? generation.videoEnabled : generation.audioEnabled));
  const offered = models.filter((model) => !model.hidden && makes(model, kind));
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
