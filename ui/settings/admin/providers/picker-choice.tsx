/*
 * Draws one selectable row of a picker: an icon, a label over a description, and a chevron. Giving
 * a reason in `unavailable` switches the row over: the button is disabled, icon and texts fade,
 * the reason appears as a third line and the chevron goes away.
 */
import { ChevronRight } from "lucide-react";
import { classNames } from "../../../kit/class-names.ts";
import { Icon, type IconSource } from "../../../kit/icon.tsx";
import { IconTile } from "../../../kit/icon-tile.tsx";

interface PickerChoiceProps {
  icon: IconSource;
  label: string;
  description: string;
  /** Why it can't be chosen. */
  unavailable?: string | undefined;
  onClick: () => void;
}

/** One way to go on, in a dialog that first asks which. */
export function PickerChoice(props: PickerChoiceProps) {
  const { icon, label, description, unavailable, onClick } = props;
  // Stays undefined without a reason, so no class is added. The reason's own line doesn't get this
  // class and stays readable.
  const dimmed = unavailable && "opacity-50";
  return (
    <button
      type="button"
      disabled={unavailable !== undefined}
      onClick={onClick}
      className="-mx-2 flex items-center gap-3 rounded-md px-2 py-2 text-left transition-colors hover:bg-fill-ghost-hover disabled:pointer-events-none"
    >
      <IconTile icon={icon} className={dimmed} />
      <span className="min-w-0 flex-1">
        <span className={classNames("block font-name", dimmed)}>{label}</span>
        <span className={classNames("block text-sm text-muted", dimmed)}>{description}</span>
        {unavailable && <span className="block text-sm text-muted">{unavailable}</span>}
      </span>
      {!unavailable && <Icon icon={ChevronRight} className="text-muted" />}
    </button>
  );
}
