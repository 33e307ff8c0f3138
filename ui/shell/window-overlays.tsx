/*
 * Mounts the window-level dialogs, palette and helpers side by side in one fragment. Apart from
 * the join dialog and the keep-awake helper, they get no props, so whether they show anything is
 * decided outside this component. The two that depend on `desktopBridge` are not mounted at all
 * when it is falsy.
 */
import { desktopBridge } from "../client/platform.ts";
import { useUiStore } from "../client/ui-store.ts";
import { ScratchFolderConsent } from "../composer/workspaces/scratch-folder-consent.tsx";
import { SshPromptQueue } from "../composer/workspaces/ssh-prompt-queue.tsx";
import { WorkspaceTrustDialog } from "../composer/workspaces/workspace-trust-dialog.tsx";
import { JoinCoopDialog } from "./join-coop-dialog.tsx";
import { KeepAwakeSync } from "./keep-awake-sync.tsx";
import { CommandPalette } from "./palette/command-palette.tsx";
import { ReportDialogHost } from "./reports/report-dialog-host.tsx";
import { SettingsOverlay } from "./settings-overlay.tsx";
import { WhatsNewAutoOpener } from "./whats-new/whats-new-auto-opener.tsx";

/** What may open over any page, each once for the window. */
export function WindowOverlays() {
  // The join dialog is controlled from the store: it receives this value and hands changes to the
  // setter, with no local copy here to drift.
  const isJoining = useUiStore((state) => state.joinCoopOpen);
  const setJoining = useUiStore((state) => state.setJoinCoopOpen);
  return (
    <>
      <CommandPalette />
      <JoinCoopDialog open={isJoining} onOpenChange={setJoining} />
      <SettingsOverlay />
      <WorkspaceTrustDialog />
      <SshPromptQueue />
      {desktopBridge && <ScratchFolderConsent />}
      {desktopBridge && <KeepAwakeSync bridge={desktopBridge} />}
      <WhatsNewAutoOpener />
      <ReportDialogHost />
    </>
  );
}
