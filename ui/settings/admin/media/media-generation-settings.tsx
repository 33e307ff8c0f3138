/*
 * Builds the settings section for generated media, one group per kind. Images are always shown,
 * while videos and sounds appear only when the app reports them as available. A group is a switch
 * followed by its limits, and all of it is stored under `imageGeneration`.
 */
import {
  useAudioGenerationAvailable,
  useVideoGenerationAvailable,
} from "../../../client/app-info.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { SwitchSetting } from "../../switch-setting.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { GenerationLimitSetting } from "./generation-limit-setting.tsx";
import {
  AUDIO_LIMITS,
  type GenerationLimit,
  IMAGE_LIMITS,
  VIDEO_LIMITS,
} from "./generation-limits.ts";

export function MediaGenerationSettings() {
  const makesVideos = useVideoGenerationAvailable();
  const makesSounds = useAudioGenerationAvailable();
  return (
    <SettingsSection
      title={makesSounds ? "Image, video and audio generation" : "Image and video generation"}
    >
      <KindSettings field="enabled" limits={IMAGE_LIMITS} />
      {makesVideos && <KindSettings field="videoEnabled" limits={VIDEO_LIMITS} />}
      {makesSounds && <KindSettings field="audioEnabled" limits={AUDIO_LIMITS} />}
    </SettingsSection>
  );
}

interface KindSettingsProps {
  /**
   * Serves as both the end of the row's id and the last step of the setting's path.
   */
  field: string;
  limits: readonly GenerationLimit[];
}

/**
 * The hook for the switch runs once per render here. The limits call theirs inside their own
 * components, so the length of `limits` can't upset the order of hooks.
 */
function KindSettings({ field, limits }: KindSettingsProps) {
  return (
    <>
      <SwitchSetting
        id={`imageGeneration.${field}`}
        setting={useServerSetting<boolean>(["imageGeneration", field])}
        unset
      />
      {limits.map((limit) => (
        <GenerationLimitSetting key={limit.field} limit={limit} />
      ))}
    </>
  );
}
