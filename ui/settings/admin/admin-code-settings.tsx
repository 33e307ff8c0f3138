/*
 * Lays out the server-wide settings for work with code in titled sections. The larger settings are
 * components that take no props; the two switches are bound here to their values through
 * `useServerSetting`, by the path of keys that leads to each.
 */
import { SettingsSection } from "../settings-section.tsx";
import { SwitchSetting } from "../switch-setting.tsx";
import { useServerSetting } from "../use-server-setting.ts";
import { CheckpointRetentionSetting } from "./code/checkpoint-retention-setting.tsx";
import { HooksSetting } from "./code/hooks-setting.tsx";
import { PermissionsSection } from "./code/permissions-section.tsx";
import { SystemInstructionsSetting } from "./code/system-instructions-setting.tsx";

/** What holds for everybody's work with code. */
export function AdminCodeSettings() {
  // The hooks called within the JSX count as calls of this component. They run in the same order
  // at each render because nothing here is conditional; before a switch is put behind a condition,
  // its hook call must move above the return.
  return (
    <>
      <PermissionsSection />
      <SettingsSection title="Instructions">
        <SystemInstructionsSetting />
      </SettingsSection>
      <SettingsSection title="Automation">
        <HooksSetting />
        <CheckpointRetentionSetting />
      </SettingsSection>
      <SettingsSection title="Effort">
        <SwitchSetting
          id="ultracode.enabled"
          setting={useServerSetting<boolean>(["ultracode", "enabled"])}
          unset
        />
      </SettingsSection>
      <SettingsSection title="Compatibility">
        <SwitchSetting
          id="compat.claudeCode"
          setting={useServerSetting<boolean>(["compat", "claudeCode"])}
          unset
        />
      </SettingsSection>
    </>
  );
}
