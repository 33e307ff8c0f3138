/*
 * Lists the connectors as checkboxes and reports the new set of switched-off names after each
 * change.
 */
import { Plug } from "lucide-react";
import { MenuCheckboxItem } from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";
import type { ConnectorsChoice } from "./add-menu-choices.ts";

/**
 * States without a note here give undefined, so their rows have no description.
 */
const stateNotes: Readonly<Record<string, string>> = {
  error: "Not connected",
  disabled: "Switched off by an admin",
};

/** Which connectors this conversation may use. */
export function ConnectorsMenu({ list, off, onChange }: ConnectorsChoice) {
  // Counted from the list: three connectors with one of them in off read "2 on".
  const on = list.filter(({ name }) => !off.includes(name)).length;
  // Ticking removes a name from off and unticking appends it, always in a new array.
  return (
    <Submenu label="Connectors" icon={Plug} hint={`${on} on`}>
      {list.map(({ name, state }) => (
        <MenuCheckboxItem
          key={name}
          checked={!off.includes(name)}
          disabled={state === "disabled"}
          description={stateNotes[state]}
          onCheckedChange={(checked) =>
            onChange(checked ? off.filter((other) => other !== name) : [...off, name])
          }
        >
          {name}
        </MenuCheckboxItem>
      ))}
    </Submenu>
  );
}
