/*
 * Offers a switch for each of two notifications, finished tasks and needed permissions. Each
 * switch is stored as a preference and, when turned on, also asks for the browser's permission to
 * notify. The permission is kept as local state beside the preference, so the row can explain why
 * a switch that is on has no effect.
 */
import { useState } from "react";
import { askNotificationPermission } from "../../client/ask-notification-permission.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SwitchSetting } from "../switch-setting.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";

export function NotificationsSection() {
  return (
    <SettingsSection title="Notifications">
      <NotificationSetting name="taskFinished" />
      <NotificationSetting name="permissionNeeded" />
    </SettingsSection>
  );
}

function NotificationSetting({ name }: { name: "taskFinished" | "permissionNeeded" }) {
  const setting = usePrefSetting<boolean>(["notifications", name]);
  // Where the Notification API does not exist this is undefined, which never counts as blocked.
  // The value is read on the first render and again after asking.
  const [permission, setPermission] = useState(() => globalThis.Notification?.permission);

  const ask = async (on: boolean) => {
    // Turning a switch off needs no permission, so nothing is asked.
    if (!on) return;
    await askNotificationPermission({
      notifications: { taskFinished: true, permissionNeeded: true },
    });
    // The browser's permission is not React state. Without copying it again after the prompt, a
    // refusal would not bring up the message below.
    setPermission(globalThis.Notification?.permission);
  };

  // Only `denied` counts. With `default` the person has not answered yet, so calling notifications
  // blocked would be wrong.
  const isBlocked = setting.value && permission === "denied";
  return (
    <SwitchSetting
      id={`notifications.${name}`}
      setting={setting}
      unset
      onChanged={ask}
      {...(isBlocked && {
        error:
          "Notifications are blocked for Velmora. Allow them in your browser’s site settings or your system settings.",
      })}
    />
  );
}
