/*
 * Puts the default chat model, the switch for remembering the last model and the media defaults
 * under one "Chat" heading. The media rows pass two checks: the availability flags here, then the
 * test in `DefaultMediaModel` against the settings and models, so a row can still be absent when
 * its flag is true.
 */
import {
  useAudioGenerationAvailable,
  useImageGenerationAvailable,
  useVideoGenerationAvailable,
} from "../../client/app-info.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SwitchSetting } from "../switch-setting.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";
import { DefaultChatModel } from "./default-chat-model.tsx";
import { DefaultMediaModel } from "./default-media-model.tsx";

/** The models that the person's conversations begin with. */
export function DefaultModelsSection() {
  // All three flags are read before any condition, as hooks must run in the same order on every
  // render.
  const images = useImageGenerationAvailable();
  const videos = useVideoGenerationAvailable();
  // One flag covers speech, music and sound effects, although each has its own default model.
  const sounds = useAudioGenerationAvailable();
  return (
    <SettingsSection title="Chat">
      <DefaultChatModel />
      <SwitchSetting
        id="prefs.models.rememberLast"
        setting={usePrefSetting<boolean>(["models", "rememberLast"])}
        unset
      />
      {images && <DefaultMediaModel kind="image" />}
      {videos && <DefaultMediaModel kind="video" />}
      {sounds && (
        <>
          <DefaultMediaModel kind="speech" />
          <DefaultMediaModel kind="music" />
          <DefaultMediaModel kind="sound" />
        </>
      )}
    </SettingsSection>
  );
}
