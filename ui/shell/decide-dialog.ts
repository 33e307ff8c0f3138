/*
 * Loads the dialog's code on first render and passes its named export on as the default one that
 * `lazy` requires.
 */
import { lazy } from "react";

export const DecideDialog = lazy(async () => ({
  default: (await import("../settings/decide/decide-dialog.tsx")).DecideDialog,
}));
