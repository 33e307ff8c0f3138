import type { UserPrefs } from "@velmora/protocol/prefs";
import { useEffect, useLayoutEffect } from "react";
import { desktopBridge } from "./platform.ts";
import { useMediaQuery } from "./use-media-query.ts";

const darkScheme = "(prefers-color-scheme: dark)";

export const prefersDarkScheme = (): boolean => matchMedia(darkScheme).matches;

/**
 * Shows the window as the person prefers: attributes on its root element, from which the stylesheet makes
 * colours, fonts and sizes. Without preferences (before anybody is signed in) only the theme is set, by
 * the system's.
 */
export function useAppearance(prefs?: Pick<UserPrefs, "appearance" | "code">): "light" | "dark" {
  const systemIsDark = useMediaQuery(darkScheme);
  const { appearance, code } = prefs ?? {};
  const chosen = appearance?.theme ?? "system";
  const theme = chosen === "system" ? (systemIsDark ? "dark" : "light") : chosen;

  // Before the window is painted, so that nothing is seen in another theme or font first.
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = theme;
  }, [theme]);
  useLayoutEffect(() => {
    if (!appearance) return;
    Object.assign(document.documentElement.dataset, {
      chatFont: appearance.chatFont,
      uiFont: appearance.interfaceFont,
      textSize: appearance.textSize,
      transcriptWidth: appearance.transcriptWidth,
      motion: appearance.motion,
    });
  }, [appearance]);
  useLayoutEffect(() => {
    if (!code) return;
    const { dataset, style } = document.documentElement;
    dataset.syntaxLight = code.syntaxTheme.light;
    dataset.syntaxDark = code.syntaxTheme.dark;
    const font = code.font.trim();
    if (font) style.setProperty("--vm-font-code", `"${font}", var(--vm-font-mono)`);
    else style.removeProperty("--vm-font-code");
  }, [code]);

  useEffect(() => {
    desktopBridge?.setTheme(theme);
  }, [theme]);
  return theme;
}
