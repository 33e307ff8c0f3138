/*
 * Lays out three menus, a popover and a tooltip in one gallery row, so that each can be opened and
 * worked by hand. The chosen model and the popover's open state live in this component, which
 * passes them down and takes changes back through setters. The switch and checkbox items get no
 * value or handler from here, and the plain items get no handler either, so picking them changes
 * nothing in this component's state. Both states start afresh whenever the section mounts.
 */
import { Archive, Copy, Folder, Globe, Palette, Pencil, Settings, Trash2 } from "lucide-react";
import { useState } from "react";
import { Button } from "../kit/button.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import {
  MenuCheckboxItem,
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuItem,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
  MenuSwitchItem,
  MenuTrigger,
} from "../kit/menu.tsx";
import { Popover } from "../kit/popover.tsx";
import { Submenu } from "../kit/submenu.tsx";
import { Tooltip } from "../kit/tooltip.tsx";
import { GalleryRow, GallerySection } from "./gallery-section.tsx";

export function MenusSection() {
  // Must equal the `value` of a radio item for that item to be the chosen one; "qwen" picks the
  // first. One radio group wraps both labelled groups, so they share this single choice: picking
  // Gemma sets "gemma" and Qwen stops being the match. "phi" belongs to the same group but is
  // disabled.
  const [model, setModel] = useState("qwen");
  // The popover is controlled because the Understood button inside it has to close it by setting
  // false. Opening goes through the same setter by way of `onOpenChange`; without that prop the
  // trigger could not change this value.
  const [open, setOpen] = useState(false);
  return (
    <GallerySection title="Menus">
      <GalleryRow>
        <MenuRoot>
          <MenuTrigger render={<Button>Actions</Button>} />
          <MenuContent>
            <MenuItem icon={Pencil} shortcut="F2">
              Rename
            </MenuItem>
            <MenuItem icon={Copy}>Duplicate</MenuItem>
            <MenuItem icon={Archive} disabled>
              Archive
            </MenuItem>
            <Submenu label="Move to project" icon={Folder} hint="None">
              <MenuItem>Garden</MenuItem>
              <MenuItem>Bakery</MenuItem>
            </Submenu>
            <MenuSeparator />
            <MenuItem icon={Trash2} danger>
              Delete
            </MenuItem>
          </MenuContent>
        </MenuRoot>
        <MenuRoot>
          <MenuTrigger render={<Button variant="ghost">Models</Button>} />
          <MenuContent className="w-74">
            <MenuRadioGroup value={model} onValueChange={setModel}>
              <MenuGroup>
                <MenuGroupLabel>Workshop</MenuGroupLabel>
                <MenuRadioItem value="qwen" description="32K context · reasoning">
                  Qwen3 32B
                </MenuRadioItem>
                <MenuRadioItem value="gemma" description="128K context · vision">
                  Gemma 3 27B
                </MenuRadioItem>
              </MenuGroup>
              <MenuSeparator />
              <MenuGroup>
                <MenuGroupLabel>Mira’s laptop · Not connected</MenuGroupLabel>
                <MenuRadioItem value="phi" description="Mira’s laptop isn’t connected" disabled>
                  Phi-4 mini
                </MenuRadioItem>
              </MenuGroup>
            </MenuRadioGroup>
          </MenuContent>
        </MenuRoot>
        <MenuRoot>
          <MenuTrigger render={<IconButton icon={Settings} label="Tools" />} />
          <MenuContent>
            <MenuSwitchItem icon={Globe} description="Looks things up while it answers">
              Search the web
            </MenuSwitchItem>
            <MenuCheckboxItem icon={Palette} defaultChecked>
              Make pictures
            </MenuCheckboxItem>
          </MenuContent>
        </MenuRoot>
        <Popover
          open={open}
          onOpenChange={setOpen}
          trigger={<Button>Popover</Button>}
          aria-label="Note"
        >
          <p className="mb-2 w-56">A small surface at its button that may hold anything.</p>
          <Button size="sm" onClick={() => setOpen(false)}>
            Understood
          </Button>
        </Popover>
        <Tooltip content="Told after half a second" side="bottom">
          <Button variant="ghost">Tooltip</Button>
        </Tooltip>
      </GalleryRow>
    </GallerySection>
  );
}
