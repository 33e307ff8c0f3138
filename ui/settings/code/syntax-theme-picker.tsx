/*
 * Offers the syntax themes of one kind, light or dark, and previews the one in force. The stored
 * id is first resolved to a theme, and that result feeds both the list and the preview, so the two
 * agree even when nothing is stored.
 */
import { resolveSyntaxThemes, syntaxThemeOptions } from "../../kit/code/syntax-themes.ts";
import { Select } from "../../kit/select.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";
import { SyntaxPreview } from "./syntax-preview.tsx";

const optionsOf = (kind: "light" | "dark") =>
  syntaxThemeOptions
    .filter(({ type }) => type === kind)
    .map(({ id, label }) => ({ value: id, label }));
/**
 * Built once when the module loads, so both pickers share these lists and rendering does not
 * filter again.
 */
const options = { light: optionsOf("light"), dark: optionsOf("dark") };

/** Chooses the colours of code in the window's light or dark theme, and shows them. */
export function SyntaxThemePicker({ kind }: { kind: "light" | "dark" }) {
  const setting = usePrefSetting<string>(["code", "syntaxTheme", kind]);
  const stored = setting.value ?? "";
  // The resolver takes a light and a dark id together; only the result for this `kind` is read, so
  // the other slot has no effect here.
  const theme = resolveSyntaxThemes({ light: stored, dark: stored, [kind]: stored })[kind];
  const label = kind === "light" ? "Light theme" : "Dark theme";
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <Select
        aria-label={label}
        variant="field"
        options={options[kind]}
        value={theme}
        onValueChange={setting.set}
      />
      <SyntaxPreview theme={theme} label={`${label} preview`} />
      {setting.error && (
        <p role="alert" className="text-sm text-danger-text">
          {setting.error}
        </p>
      )}
    </div>
  );
}
