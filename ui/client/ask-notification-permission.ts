import type { UserPrefs } from "@velmora/protocol/prefs";

/** Asks once, and only a person who wants to be notified at all. */
export async function askNotificationPermission(
  prefs: Pick<UserPrefs, "notifications">,
): Promise<void> {
  const { taskFinished, permissionNeeded } = prefs.notifications;
  if (!taskFinished && !permissionNeeded) return;
  if (globalThis.Notification?.permission === "default") await Notification.requestPermission();
}
