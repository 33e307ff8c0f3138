/*
 * Offers the memory preferences as switches, each bound to a path under `memory` in the
 * preferences, and a button that opens the import dialog. Each row carries a link to its own part
 * of the documentation.
 */
import { APP } from "@velmora/protocol/app";
import { openExternal } from "../../client/open-external.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { SwitchSetting } from "../switch-setting.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";
import { MemoryImportDialog } from "./memory-import-dialog.tsx";

/** Leads to what the documentation says of it. */
function LearnMore({ about }: { about: string }) {
  // `about` becomes the fragment of the address, so it has to match an anchor on the
  // documentation's memory page.
  return (
    <TextButton className="text-sm" onClick={() => openExternal(`${APP.docs}/memory/#${about}`)}>
      Learn more
    </TextButton>
  );
}

export function MemorySwitches() {
  // The dialog takes its React key from here: when the key changes, React mounts a new dialog and
  // drops the state of the previous one. The `usePrefSetting` calls below are hooks inside the
  // markup, so they must stay unconditional and in the same order on each render.
  const importing = useDialogState();
  return (
    <SettingsSection title="Memory">
      <SwitchSetting
        id="memory.searchChats"
        setting={usePrefSetting<boolean>(["memory", "searchChats"])}
        unset
        detail={<LearnMore about="search-and-reference-chats" />}
      />
      <SwitchSetting
        id="memory.generate"
        setting={usePrefSetting<boolean>(["memory", "generate"])}
        unset
        detail={<LearnMore about="generate-memory-from-chats" />}
      />
      <SwitchSetting
        id="memory.sensitive"
        setting={usePrefSetting<boolean>(["memory", "sensitive"])}
        detail={<LearnMore about="sensitive-topics" />}
      />
      <SettingRow id="memory.import" detail={<LearnMore about="import-memory" />}>
        <Button onClick={importing.show}>Start import</Button>
        <MemoryImportDialog
          key={importing.key}
          open={importing.open}
          onOpenChange={importing.onOpenChange}
        />
      </SettingRow>
    </SettingsSection>
  );
}
