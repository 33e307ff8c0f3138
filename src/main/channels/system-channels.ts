/*
 * Answers what a page asks about this computer: opening at login, the data folder, reports,
 * staying awake, the microphone and the screen lock. Much of it is passed straight on, but the
 * microphone and the lock are decided here by platform, since systems differ in what they can ask
 * the person. The lock is removed only after the system's own check has succeeded.
 */
import type { DesktopDiagnostics } from "@velmora/protocol/desktop-bridge";
import type { ReportSystem } from "@velmora/protocol/report-diagnostics";
import { z } from "zod";
import type { LoginItems } from "../../runtime/login-items.ts";
import type { SystemApps } from "../../runtime/system-apps.ts";
import type { SystemPreferences } from "../../runtime/system-preferences.ts";
import type { PageChannels } from "../../runtime/window/page-channels.ts";
import type { KeepAwake } from "../awake/keep-awake.ts";
import { capturedPicture } from "../reports/captured-picture.ts";
import { DiagnosticsRequest } from "../reports/desktop-diagnostics.ts";

export interface SystemNeeds {
  readonly platform: string;
  readonly dataFolder: () => string;
  readonly loginItem: LoginItems;
  readonly apps: SystemApps;
  readonly awake: KeepAwake;
  readonly preferences: SystemPreferences;
  readonly openPrivacySettings: (pane: string) => Promise<void>;
  readonly diagnostics: (lines: number) => DesktopDiagnostics;
  readonly reportSystem: () => Promise<ReportSystem>;
  readonly isLocal: () => boolean;
  readonly removeScreenLock: () => void;
}

const Nothing = z.undefined();
const SessionIds = z.array(z.string().min(1).max(100)).max(1000);

/** This computer: how the app fits into it, and what a report may tell of it. */
export function systemChannels(channels: PageChannels, needs: SystemNeeds): void {
  const { platform, dataFolder, loginItem, apps, awake, preferences } = needs;
  channels.answer("system:get", Nothing, async () => ({
    openAtLogin: await loginItem.isOn(),
    dataFolder: dataFolder(),
  }));
  channels.answer("system:setOpenAtLogin", z.boolean(), async (on) => {
    await loginItem.set(on);
    // Asked again after the change, so the page shows what the system now says and not what was
    // wished for.
    return await loginItem.isOn();
  });
  channels.answer("system:showDataFolder", Nothing, () => apps.openPath(dataFolder()));
  channels.answer("diagnostics:get", DiagnosticsRequest, ({ lines }) => needs.diagnostics(lines));
  channels.answer("reports:system", Nothing, () => needs.reportSystem());
  // A capture that fails becomes null, so capturedPicture decides the answer and the request
  // itself doesn't fail.
  channels.answer("reports:capture", Nothing, async (_, window) =>
    capturedPicture(await window.capture().catch(() => null)),
  );
  // The list replaces the window's earlier one, and an empty list ends its wish. KeepAwake looks
  // only at whether there are any ids.
  channels.listen("keep-awake:set", SessionIds, (ids, window) => awake.set(window, ids));

  channels.answer("microphone:ask", Nothing, async () => {
    // Other platforms have no such access to look up here, so the answer is yes.
    if (platform !== "darwin" && platform !== "win32") return true;
    const access = await preferences.microphone();
    // Only macOS can put the question to the person from here. On Windows "not-determined" goes on
    // to the last line, where it counts as allowed.
    if (access === "not-determined" && platform === "darwin") {
      return await preferences.askForMicrophone();
    }
    return access !== "denied" && access !== "restricted";
  });
  channels.answer("microphone:openSettings", Nothing, async () => {
    if (platform === "win32") await apps.openExternal("ms-settings:privacy-microphone");
    else await needs.openPrivacySettings("Privacy_Microphone");
  });

  // The order matters: the system is asked about Touch ID only when the app is local and runs on
  // macOS.
  const canUseTouchId = async () =>
    needs.isLocal() && platform === "darwin" && (await preferences.canAskForTouchId());
  channels.answer("lock:canUseSystem", Nothing, canUseTouchId);
  channels.answer("lock:removeWithSystem", Nothing, async () => {
    // Checked again here, because what "lock:canUseSystem" answered earlier may no longer hold.
    if (!(await canUseTouchId())) return "unavailable";
    try {
      await preferences.askForTouchId("remove the Velmora screen lock");
    } catch {
      // Every failure of the question ends here, whatever its cause, and the lock stays.
      return "cancelled";
    }
    needs.removeScreenLock();
    return "removed";
  });
}
