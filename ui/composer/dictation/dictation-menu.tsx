/*
 * Puts the dictation settings in one menu: microphone, language and hold-to-record. Language and
 * hold-to-record belong to the parent and change through its callbacks, whereas the microphone
 * choice is read from and written to the store in `microphone.ts`. The microphone items leave the
 * menu open when clicked; choosing a language closes it.
 */
import { dictationLanguageLabel } from "@velmora/protocol/dictation";
import {
  MenuCheckboxItem,
  MenuContent,
  type MenuContentProps,
  MenuGroup,
  MenuGroupLabel,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
} from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";
import { DictationLanguageList } from "./dictation-language-list.tsx";
import { setMicrophoneId, useMicrophoneId } from "./microphone.ts";
import { useMicrophones } from "./use-microphones.ts";

export interface DictationMenuProps extends Pick<MenuContentProps, "anchor"> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  language: string;
  onLanguage: (code: string) => void;
  holdToRecord: boolean;
  onHoldToRecord: (on: boolean) => void;
}

/**
 * Stands in for the null id, because the radio items here carry string values. It is turned back
 * into null before the choice is stored.
 */
const SYSTEM = "system";

export function DictationMenu(props: DictationMenuProps) {
  const { open, onOpenChange, anchor, language, holdToRecord } = props;
  const { defaultLabel, list } = useMicrophones(open);
  const chosen = useMicrophoneId();
  // A stored microphone may not be in the list, for instance when it is unplugged. The system
  // entry is then shown as chosen, but the stored id stays, so the microphone is selected again
  // once it is listed. A stored null matches no id and ends up here too.
  const shown = list.some(({ id }) => id === chosen) ? chosen : SYSTEM;
  return (
    <MenuRoot open={open} onOpenChange={onOpenChange}>
      <MenuContent anchor={anchor} side="top" align="end" aria-label="Dictation settings">
        <MenuRadioGroup
          value={shown}
          onValueChange={(id: string) => setMicrophoneId(id === SYSTEM ? null : id)}
        >
          <MenuGroup>
            <MenuGroupLabel>Microphone</MenuGroupLabel>
            <MenuRadioItem value={SYSTEM} closeOnClick={false}>
              {defaultLabel ?? "System default"}
            </MenuRadioItem>
            {list.map(({ id, label }) => (
              <MenuRadioItem key={id} value={id} closeOnClick={false}>
                {label}
              </MenuRadioItem>
            ))}
          </MenuGroup>
        </MenuRadioGroup>
        <MenuSeparator />
        <Submenu label="Language" hint={dictationLanguageLabel(language)} className="w-60">
          <DictationLanguageList
            language={language}
            onLanguage={(code) => {
              // Closes the whole menu through its root, then hands the code to the parent.
              onOpenChange(false);
              props.onLanguage(code);
            }}
          />
        </Submenu>
        <MenuCheckboxItem checked={holdToRecord} onCheckedChange={props.onHoldToRecord}>
          Hold to record
        </MenuCheckboxItem>
      </MenuContent>
    </MenuRoot>
  );
}
