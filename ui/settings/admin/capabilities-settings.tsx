/*
 * Stacks the web, instructions, memory and safeguards sections on one page. It passes no props to
 * the web, instructions and safeguards sections, which read and write their settings through their
 * own hooks; the lone memory switch is bound right here.
 */
import { SettingsSection } from "../settings-section.tsx";
import { SwitchSetting } from "../switch-setting.tsx";
import { useServerSetting } from "../use-server-setting.ts";
import { InstructionsSection } from "./capabilities/instructions-section.tsx";
import { SafeguardsSection } from "./capabilities/safeguards-section.tsx";
import { WebSection } from "./capabilities/web-section.tsx";

/** What every conversation of this backend may do, and what it is told. */
export function CapabilitiesSettings() {
  return (
    <>
      <WebSection />
      <InstructionsSection />
      <SettingsSection title="Memory">
        <SwitchSetting
          id="memory.manualEditing"
          setting={useServerSetting<boolean>(["memory", "manualEditing"])}
        />
      </SettingsSection>
      <SafeguardsSection />
    </>
  );
}
