/*
 * Gathers the safeguard settings: one overall switch, a switch per category, a two-way profile and
 * a crisis text. The rows depend on the server's values and not on local state; the crisis text
 * appears while the self-harm category is on. The overall switch doesn't hide or disable the other
 * rows.
 */
import type { SafeguardCategories } from "@velmora/protocol/settings";
import { Switch } from "../../../kit/switch.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { SwitchSetting } from "../../switch-setting.tsx";
import { TextSetting } from "../../text-setting.tsx";
import { useServerSetting } from "../../use-server-setting.ts";

/**
 * Sets the order of the rows. Each name is both the last step of the setting's path and the end of
 * its row id, so "hate" gives safeguards.categories.hate.
 */
const categories: readonly (keyof SafeguardCategories)[] = [
  "sexual",
  "hate",
  "harassment",
  "selfHarm",
];

export function SafeguardsSection() {
  const selfHarm = useServerSetting<boolean>(["safeguards", "categories", "selfHarm"]);
  // The setting holds one of two words but is shown as a switch: "younger" is on, and "adult" or
  // no value yet is off.
  const profile = useServerSetting<"adult" | "younger">(["safeguards", "profile"]);
  return (
    <SettingsSection
      title="Content safeguards"
      description="Safeguards are instructions to the model, not a filter. A determined person, or a model that follows instructions poorly, can get around them; only the model provider's own filters are a hard limit."
    >
      <SwitchSetting
        id="safeguards.enabled"
        setting={useServerSetting<boolean>(["safeguards", "enabled"])}
      />
      {categories.map((category) => (
        <CategorySetting key={category} category={category} />
      ))}
      <SettingRow id="safeguards.profile" setting={profile}>
        {(label) => (
          <Switch
            {...label}
            checked={profile.value === "younger"}
            onCheckedChange={(on) => profile.set(on ? "younger" : "adult")}
          />
        )}
      </SettingRow>
      {selfHarm.value && <CrisisResourceSetting />}
    </SettingsSection>
  );
}

function CategorySetting({ category }: { category: keyof SafeguardCategories }) {
  // A component for each category lets the hook run once per component, rather than inside the
  // loop of the parent.
  const setting = useServerSetting<boolean>(["safeguards", "categories", category]);
  return <SwitchSetting id={`safeguards.categories.${category}`} setting={setting} />;
}

function CrisisResourceSetting() {
  return (
    <TextSetting
      id="safeguards.crisisResources"
      setting={useServerSetting<string>(["safeguards", "crisisResources"])}
      input={{ placeholder: "A helpline and its number" }}
    />
  );
}
