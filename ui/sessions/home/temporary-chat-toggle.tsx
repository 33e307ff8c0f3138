/*
 * A button that reports the opposite of on when clicked; it keeps no state, so the parent has to
 * pass the new value back in.
 */
import { Ghost } from "lucide-react";
import { IconButton } from "../../kit/icon-button.tsx";

export interface TemporaryChatToggleProps {
  on: boolean;
  onChange: (on: boolean) => void;
}

export function TemporaryChatToggle({ on, onChange }: TemporaryChatToggleProps) {
  return (
    <IconButton
      icon={Ghost}
      label="Temporary chat"
      aria-pressed={on}
      onClick={() => onChange(!on)}
    />
  );
}
