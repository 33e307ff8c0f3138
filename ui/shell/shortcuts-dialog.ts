/*
 * Loads the shortcuts dialog when first rendered, presenting its named export as the default that
 * lazy requires.
 */
import { lazy } from "react";

export const ShortcutsDialog = lazy(async () => ({
  default: (await import("../settings/shortcuts-dialog.tsx")).ShortcutsDialog,
}));
