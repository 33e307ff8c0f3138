/*
 * Renders the row for choosing a default model, shared by chats and every kind of media. The
 * preference at `models.<kind>` holds the person's choice, while the caller supplies the offered
 * models and the server's default. From these it works out the name shown beside "Server default"
 * and whether the stored choice has disappeared, in which case the row explains what is used
 * instead.
 */
import { isMissingModelRef } from "../../client/is-missing-model-ref.ts";
import { DefaultModelSelect, type OfferedModel } from "../default-model-select.tsx";
import { SettingRow } from "../setting-row.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";

interface DefaultModelSettingProps {
  kind: "chat" | "image" | "video" | "speech" | "music" | "sound";
  /**
   * Already filtered by the caller. The order matters, because the first model is the fallback
   * when the server's default is not among them.
   */
  models: readonly OfferedModel[];
  /** Before that, no model can be said to be gone. */
  isLoaded: boolean;
  /**
   * Undefined while the server settings are loading or when no default is set.
   */
  serverDefault: string | undefined;
  providers: readonly { id: string; name: string }[];
  /** "New chats start with", followed by the server's default. */
  whatUsesIt: string;
}

export function DefaultModelSetting({
  kind,
  models,
  isLoaded,
  serverDefault,
  providers,
  whatUsesIt,
}: DefaultModelSettingProps) {
  const setting = usePrefSetting<string>(["models", kind]);
  // With models `a` and `b`, a server default of `b` picks `b`, and a default that is not offered
  // picks `a`. An empty list gives undefined, and the label is then just "Server default" without
  // a name.
  const standard = models.find(({ ref }) => ref === serverDefault) ?? models[0];
  const suffix = standard ? ` (${standard.displayName})` : "";
  // Without the `isLoaded` check, a stored choice would be compared with the empty list that
  // callers pass while loading.
  const isGone = isLoaded && isMissingModelRef(setting.value, models);
  return (
    <SettingRow
      id={`prefs.models.${kind}`}
      setting={setting}
      {...(isGone && {
        error: `This model is no longer available. ${whatUsesIt} the server default${suffix} until you choose another.`,
      })}
    >
      {(label) => (
        <DefaultModelSelect
          label={label}
          setting={setting}
          unsetLabel={`Server default${suffix}`}
          models={models}
          providerNames={new Map(providers.map(({ id, name }) => [id, name]))}
        />
      )}
    </SettingRow>
  );
}
