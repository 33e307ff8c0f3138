import { Outlet } from "@tanstack/react-router";
import { usePrefs } from "../client/prefs-queries.ts";
import { ServerEventSync } from "../client/server-event-sync.tsx";
import { useAppearance } from "../client/use-appearance.ts";
import { WorkspaceTrustDialog } from "../composer/workspaces/workspace-trust-dialog.tsx";
import { ReportDialogHost } from "./reports/report-dialog-host.tsx";
import { SettingsOverlay } from "./settings-overlay.tsx";
import { WhatsNewAutoOpener } from "./whats-new/whats-new-auto-opener.tsx";

/** Around every page of somebody who is signed in. */
export function AppLayout() {
  useAppearance(usePrefs().prefs);
  return (
    <>
      <ServerEventSync />
      <main className="flex h-dvh min-w-0 flex-col">
        <Outlet />
      </main>
      <ReportDialogHost />
      <SettingsOverlay />
      <WorkspaceTrustDialog />
      <WhatsNewAutoOpener />
    </>
  );
}
