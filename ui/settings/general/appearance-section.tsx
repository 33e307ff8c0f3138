/*
 * Shows the person's choices for theme, chat font, text size, transcript width and motion. Each
 * control is tied to one path under `appearance` in the preferences through `usePrefSetting`, and
 * takes its options from a constant list. The section keeps no state of its own.
 */
import type { UserPrefs } from "@velmora/protocol/prefs";
import { Monitor, Moon, Sun } from "lucide-react";
import { SegmentsSetting, SelectSetting } from "../choice-setting.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";

/**
 * Looking up the value types in `UserPrefs` ties each control to the protocol, so a change to the
 * preferences there reaches the controls as a type error.
 */
type Appearance = UserPrefs["appearance"];

/**
 * `as const` keeps the values as literals such as `"dark"`; as plain strings they would no longer
 * fit the union type of the preference.
 */
const themes = [
  { value: "system", label: "System", icon: Monitor },
  { value: "light", label: "Light", icon: Sun },
  { value: "dark", label: "Dark", icon: Moon },
] as const;

/**
 * Each value also names a CSS variable: `serif` is previewed in `var(--vm-face-serif)`. A font
 * added here needs a variable of that pattern, or its preview falls back to the inherited font.
 */
const chatFonts = [
  { value: "serif", label: "Velmora Serif" },
  { value: "sans", label: "Velmora Sans" },
  { value: "system", label: "System" },
  { value: "dyslexic", label: "OpenDyslexic" },
] as const;

const textSizes = [
  { value: "s", label: "Small" },
  { value: "m", label: "Medium" },
  { value: "l", label: "Large" },
] as const;

const widths = [
  { value: "narrow", label: "Narrow" },
  { value: "medium", label: "Medium" },
  { value: "wide", label: "Wide" },
] as const;

const motions = [
  { value: "system", label: "System" },
  { value: "reduced", label: "Reduced" },
] as const;

export function AppearanceSection() {
  // The hooks are called inside the props, which works because every control is rendered each time
  // and the order of calls stays the same. Showing a control conditionally would mean moving its
  // hook above the condition. Each `unset` has to be a value from that control's own list, as `m`
  // is for the text sizes.
  return (
    <SettingsSection title="Appearance">
      <SegmentsSetting
        id="appearance.theme"
        setting={usePrefSetting<Appearance["theme"]>(["appearance", "theme"])}
        unset="system"
        items={themes}
        variant="icon"
      />
      <SelectSetting
        id="appearance.chatFont"
        setting={usePrefSetting<Appearance["chatFont"]>(["appearance", "chatFont"])}
        unset="serif"
        options={chatFonts}
        renderOption={({ value, label }) => (
          <span style={{ fontFamily: `var(--vm-face-${value})` }}>{label}</span>
        )}
      />
      <SegmentsSetting
        id="appearance.textSize"
        setting={usePrefSetting<Appearance["textSize"]>(["appearance", "textSize"])}
        unset="m"
        items={textSizes}
      />
      <SegmentsSetting
        id="appearance.transcriptWidth"
        setting={usePrefSetting<Appearance["transcriptWidth"]>(["appearance", "transcriptWidth"])}
        unset="medium"
        items={widths}
      />
      <SegmentsSetting
        id="appearance.motion"
        setting={usePrefSetting<Appearance["motion"]>(["appearance", "motion"])}
        unset="system"
        items={motions}
      />
    </SettingsSection>
  );
}
