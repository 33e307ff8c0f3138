/*
 * Maps the app's colour tokens to the terminal's palette, so that shell output matches the light
 * or dark theme around it.
 */
import type { ITheme } from "@xterm/xterm";
import { colorTokens } from "../../kit/color-tokens.ts";

export function terminalTheme(theme: "light" | "dark"): ITheme {
  // Bright colours repeat the normal ones, and cyan shares the blue token, so programs can't rely
  // on telling those apart here. Colours not named below keep the widget's defaults.
  const color = colorTokens[theme];
  return {
    background: color["background-sunken"],
    cursorAccent: color["background-sunken"],
    foreground: color["text-primary"],
    cursor: color["text-primary"],
    selectionBackground: color.selection,
    red: color["danger-text"],
    brightRed: color["danger-text"],
    green: color["success-text"],
    brightGreen: color["success-text"],
    yellow: color["warning-text"],
    brightYellow: color["warning-text"],
    blue: color["interactive-text"],
    brightBlue: color["interactive-text"],
    cyan: color["interactive-text"],
    brightCyan: color["interactive-text"],
    magenta: color.accent,
    brightMagenta: color.accent,
    brightBlack: color["text-muted"],
  };
}
