/*
 * Shows the permission settings: the default mode, three lists of rules and the extra directories.
 * The lists share one component and differ by the name that forms their setting path; rules and
 * directories have separate validators. Which modes can be chosen depends on the app info.
 */
import type { PermissionMode } from "@velmora/protocol/settings";
import { useAppInfo } from "../../../client/app-info.ts";
import { SelectSetting } from "../../choice-setting.tsx";
import { validateDirectory, validatePermissionRule } from "../../permission-rule.ts";
import { RuleListSetting } from "../../rule-list-setting.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { useServerSetting } from "../../use-server-setting.ts";

/**
 * The satisfies clause checks each value against the protocol's modes, so a mistyped mode fails to
 * compile.
 */
const modes = [
  { value: "auto", label: "Auto" },
  { value: "default", label: "Ask" },
  { value: "acceptEdits", label: "Accept edits" },
  { value: "plan", label: "Plan" },
  { value: "planAuto", label: "Plan · Auto" },
  { value: "bypassPermissions", label: "Bypass" },
] as const satisfies readonly { value: PermissionMode; label: string }[];

/**
 * The name picks the setting, so "deny" is stored under permissions.deny; the other two fields are
 * texts for the input.
 */
const ruleLists = [
  { name: "allow", inputLabel: "New allow rule", placeholder: "Bash(npm test *)" },
  { name: "ask", inputLabel: "New ask rule", placeholder: "Bash(git push *)" },
  { name: "deny", inputLabel: "New deny rule", placeholder: "Read(./.env)" },
];

export function PermissionsSection() {
  // Until the app info has arrived this is false, so "Plan · Auto" is left out of the choices at
  // first and joins them once the backend reports it.
  const hasPlanAuto = useAppInfo().data?.planAuto ?? false;
  return (
    <SettingsSection title="Permissions">
      <SelectSetting<PermissionMode>
        id="permissions.defaultMode"
        setting={useServerSetting<PermissionMode>(["permissions", "defaultMode"])}
        unset="auto"
        options={modes.filter(({ value }) => hasPlanAuto || value !== "planAuto")}
      />
      {ruleLists.map((list) => (
        <RulesSetting key={list.name} {...list} />
      ))}
      <RuleListSetting
        id="permissions.additionalDirectories"
        setting={useServerSetting<string[]>(["permissions", "additionalDirectories"])}
        validate={validateDirectory}
        inputLabel="New directory"
        placeholder="/srv/shared"
      />
    </SettingsSection>
  );
}

/**
 * The name is taken out for the id and the path, and the rest passes on the label and placeholder.
 * Each list has its own component so that its hook isn't called in a loop.
 */
function RulesSetting({ name, ...list }: (typeof ruleLists)[number]) {
  return (
    <RuleListSetting
      id={`permissions.${name}`}
      setting={useServerSetting<string[]>(["permissions", name])}
      validate={validatePermissionRule}
      {...list}
    />
  );
}
