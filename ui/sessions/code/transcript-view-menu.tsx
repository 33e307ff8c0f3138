/*
 * Offers the transcript's views as a radio menu behind an icon button.
 */
import { ListTree } from "lucide-react";
import {
  TRANSCRIPT_VIEW_OPTIONS,
  type TranscriptView,
} from "../../conversation/transcript-view.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuTrigger,
} from "../../kit/menu.tsx";

/**
 * The menu holds no choice of its own: it shows `value` and reports a pick through `onChange`, so
 * the mark moves only when the parent passes the new value back.
 */
export interface TranscriptViewMenuProps {
  value: TranscriptView;
  onChange: (view: TranscriptView) => void;
}

export function TranscriptViewMenu({ value, onChange }: TranscriptViewMenuProps) {
  // Goes into the icon button's label, so the current view is known without opening the menu.
  // Label and items read the same options and so can't differ.
  const label = TRANSCRIPT_VIEW_OPTIONS.find((option) => option.value === value)?.label;
  return (
    <MenuRoot>
      <MenuTrigger render={<IconButton icon={ListTree} label={`Transcript view: ${label}`} />} />
      <MenuContent align="end">
        <MenuRadioGroup value={value} onValueChange={onChange}>
          <MenuGroup>
            <MenuGroupLabel>Transcript view</MenuGroupLabel>
            {TRANSCRIPT_VIEW_OPTIONS.map((option) => (
              <MenuRadioItem key={option.value} value={option.value}>
                {option.label}
              </MenuRadioItem>
            ))}
          </MenuGroup>
        </MenuRadioGroup>
      </MenuContent>
    </MenuRoot>
  );
}
