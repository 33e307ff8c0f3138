/*
 * Puts together the preferences for working with code: syntax colours and font, appearance, tasks,
 * permissions and git authorship. Each control is joined to its preference by a `usePrefSetting`
 * path, and the shared setting rows do the showing and saving, so no values are held here. The
 * hooks are called right inside the JSX props, which works because these elements are rendered
 * unconditionally.
 */
import type { TranscriptView, UserPrefs } from "@velmora/protocol/prefs";
import { SegmentsSetting } from "./choice-setting.tsx";
import { SyntaxThemePicker } from "./code/syntax-theme-picker.tsx";
import { validatePermissionRule } from "./permission-rule.ts";
import { RuleListSetting } from "./rule-list-setting.tsx";
import { settingMeta } from "./setting-meta.ts";
import { SettingsSection } from "./settings-section.tsx";
import { SwitchSetting } from "./switch-setting.tsx";
import { TextSetting } from "./text-setting.tsx";
import { usePrefSetting } from "./use-pref-setting.ts";

/**
 * `as const` keeps each value a literal type, so the segments can be checked against the
 * preference's own type; plain strings would widen to `string`. The `unset` value given below must
 * be one of these for a segment to show as chosen.
 */
const interfaceFonts = [
  { value: "sans", label: "Velmora Sans" },
  { value: "system", label: "System" },
  { value: "dyslexic", label: "OpenDyslexic" },
] as const;

const transcriptViews = [
  { value: "normal", label: "Normal" },
  { value: "thinking", label: "Thinking" },
  { value: "verbose", label: "Verbose" },
] as const;

/** The person's own way to work with code. */
export function CodeSettings() {
  // The hook in the Tasks section belongs to this component. Putting that section behind a
  // condition would change the order of hooks between renders, so a condition needs a component of
  // its own.
  return (
    <>
      <CodeAppearanceSection />
      <AppearanceSection />
      <SettingsSection title="Tasks">
        <SwitchSetting
          id="code.permanentGoalMode"
          setting={usePrefSetting<boolean>(["code", "permanentGoalMode"])}
        />
      </SettingsSection>
      <PermissionsSection />
      <GitSection />
    </>
  );
}

function CodeAppearanceSection() {
  const { label, description } = settingMeta("code.syntaxTheme");
  // The section itself carries the id, title and description of the syntax theme setting, because
  // the two pickers inside each cover only half of it.
  return (
    <SettingsSection id="code.syntaxTheme" title={label} description={description}>
      <div className="grid grid-cols-2 gap-3 narrow:grid-cols-1">
        <SyntaxThemePicker kind="light" />
        <SyntaxThemePicker kind="dark" />
      </div>
      <TextSetting
        id="code.font"
        setting={usePrefSetting<string>(["code", "font"])}
        input={{ placeholder: "JetBrains Mono" }}
      />
    </SettingsSection>
  );
}

function AppearanceSection() {
  // `unset` is what a control shows while nothing is stored: "sans" for the font, "normal" for the
  // transcript. On the suggestions switch the bare `unset` means true, so suggestions show as on
  // until the person turns them off.
  return (
    <SettingsSection title="Appearance">
      <SegmentsSetting
        id="appearance.interfaceFont"
        setting={usePrefSetting<UserPrefs["appearance"]["interfaceFont"]>([
          "appearance",
          "interfaceFont",
        ])}
        unset="sans"
        items={interfaceFonts}
      />
      <SegmentsSetting
        id="code.transcriptView"
        setting={usePrefSetting<TranscriptView>(["code", "transcriptView"])}
        unset="normal"
        items={transcriptViews}
      />
      <SwitchSetting
        id="code.suggestions"
        setting={usePrefSetting<boolean>(["code", "suggestions"])}
        unset
      />
    </SettingsSection>
  );
}

function PermissionsSection() {
  // The row id and the preference path are separate strings and need not match: the rule list has
  // the id "prefs.permissions.allow" but reads and writes `permissions.allow`. Changing one does
  // not change the other.
  return (
    <SettingsSection title="Permissions">
      <SwitchSetting
        id="code.explainChanges"
        setting={usePrefSetting<boolean>(["code", "explainChanges"])}
      />
      <RuleListSetting
        id="prefs.permissions.allow"
        setting={usePrefSetting<string[]>(["permissions", "allow"])}
        validate={validatePermissionRule}
        inputLabel="New always-allowed rule"
        placeholder="Bash(npm test *)"
        empty="None yet. Choosing “Always allow” on a permission prompt adds one here, or add a rule yourself."
      />
    </SettingsSection>
  );
}

function GitSection() {
  // The placeholders are hints only. An unset name or email stays unset in the preferences, and
  // the words "From git config" are not saved.
  return (
    <SettingsSection title="Git">
      <TextSetting
        id="git.authorName"
        setting={usePrefSetting<string>(["git", "authorName"])}
        input={{ placeholder: "From git config", autoComplete: "name" }}
      />
      <TextSetting
        id="git.authorEmail"
        setting={usePrefSetting<string>(["git", "authorEmail"])}
        input={{ type: "email", placeholder: "From git config", autoComplete: "email" }}
      />
    </SettingsSection>
  );
}
