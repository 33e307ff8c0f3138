import { ChevronRight } from "lucide-react";
import { Icon, type IconSource } from "../../../kit/icon.tsx";
import { IconTile } from "../../../kit/icon-tile.tsx";

interface PickerChoiceProps {
  icon: IconSource;
  label: string;
  description: string;
  onClick: () => void;
}

/** One way to go on, in a dialog that first asks which. */
export function PickerChoice({ icon, label, description, onClick }: PickerChoiceProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="-mx-2 flex items-center gap-3 rounded-md px-2 py-2 text-left transition-colors hover:bg-fill-ghost-hover"
    >
      <IconTile icon={icon} />
      <span className="min-w-0 flex-1">
        <span className="block font-name">{label}</span>
        <span className="block text-sm text-muted">{description}</span>
      </span>
      <Icon icon={ChevronRight} className="text-muted" />
    </button>
  );
}
