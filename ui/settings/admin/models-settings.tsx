/*
 * Puts together the page for default models, the list of available ones and the aliases. The
 * defaults and the aliases use the same kind of setting and differ in its id and texts, so they
 * share one set of offered models and provider names.
 */
import { useMemo } from "react";
import { useModels } from "../../client/model-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { SettingsSection } from "../settings-section.tsx";
import { EveryonesModelSetting } from "./everyones-model-setting.tsx";
import { AvailableModelsSection } from "./models/available-models-section.tsx";

/**
 * Each name becomes part of a setting id, such as "models.aliases.opus". The section's description
 * spells out the same four, so a change here needs one there.
 */
const aliases = ["opus", "sonnet", "haiku", "fable"];

/** Which models people are offered, and which they get. */
export function ModelsSettings() {
  const { settings } = useSettings();
  const { data: models } = useModels();
  // Personal and hidden models can't be chosen for everyone. Both values are memoized so that the
  // settings below get the same references until the data changes. While loading, models is
  // undefined and the map of names is empty.
  const offered = {
    models: useMemo(() => models?.filter(({ personal, hidden }) => !personal && !hidden), [models]),
    providerNames: useMemo(
      () => new Map(settings?.providers.map(({ id, name }) => [id, name])),
      [settings?.providers],
    ),
  };
  return (
    <>
      <SettingsSection title="Defaults">
        <EveryonesModelSetting
          {...offered}
          id="models.defaults.chat"
          unsetLabel="First available model"
          goneText="This model is no longer available. New chats start with the first available model until you choose another."
        />
        <EveryonesModelSetting
          {...offered}
          id="models.defaults.small"
          unsetLabel="Same as the chat"
          goneText="This model is no longer available. Titles, summaries and memory use the chat’s model until you choose another."
        />
      </SettingsSection>
      <AvailableModelsSection />
      <SettingsSection
        title="Aliases"
        description="Agent files written for Claude Code ask for opus, sonnet, haiku or fable. Choose which of your models answers to each name."
      >
        {aliases.map((alias) => (
          <EveryonesModelSetting
            key={alias}
            {...offered}
            id={`models.aliases.${alias}`}
            unsetLabel="Not set"
          />
        ))}
      </SettingsSection>
    </>
  );
}
