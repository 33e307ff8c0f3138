import { useSearch } from "@tanstack/react-router";
import { lazy, Suspense, useState } from "react";

const SettingsDialog = lazy(async () => ({
  default: (await import("../settings/settings-dialog.tsx")).SettingsDialog,
}));

/** The settings over any page, loaded when an address first asks for them. */
export function SettingsOverlay() {
  const { settings } = useSearch({ strict: false }) as { settings?: string };
  const [wanted, setWanted] = useState(false);
  if (settings !== undefined && !wanted) setWanted(true);
  return wanted ? (
    <Suspense fallback={null}>
      <SettingsDialog />
    </Suspense>
  ) : null;
}
