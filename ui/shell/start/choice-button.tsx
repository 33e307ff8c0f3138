/*
 * A large button with an icon, a title and a line of explanation, which can also show that its
 * action is running.
 */
import { useId } from "react";
import { classNames } from "../../kit/class-names.ts";
import { Icon, type IconComponent } from "../../kit/icon.tsx";
import { Spinner } from "../../kit/spinner.tsx";

export interface ChoiceButtonProps {
  icon: IconComponent;
  title: string;
  description: string;
  /**
   * Puts a spinner in place of the icon and, unless `disabled` is given, blocks further clicks.
   */
  busy?: boolean;
  /**
   * Follows `busy` when left out. Disabled alone fades the button; disabled while busy keeps it at
   * full strength, so the running choice stands out from the others.
   */
  disabled?: boolean;
  onClick: () => void;
}

/** One of few large answers. */
export function ChoiceButton({
  icon,
  title,
  description,
  busy = false,
  disabled = busy,
  onClick,
}: ChoiceButtonProps) {
  // Prefix for the ids of the title and the description, so that the title alone is the button's
  // name and the longer text is announced as its description. It has to be unique, as several of
  // these buttons share a screen.
  const id = useId();
  return (
    <button
      type="button"
      onClick={onClick}
      disabled={disabled}
      aria-busy={busy || undefined}
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-description`}
      className={classNames(
        "flex w-full gap-3.5 rounded-lg p-3.5 text-left transition-colors hover:bg-fill-ghost-hover focus-visible:bg-fill-ghost-hover",
        disabled && !busy && "opacity-40",
        disabled && "pointer-events-none",
      )}
    >
      <span className="mt-px text-secondary">
        {busy ? <Spinner size="md" /> : <Icon icon={icon} size="md" />}
      </span>
      <span className="min-w-0">
        <span id={`${id}-title`} className="block text-md font-name">
          {title}
        </span>
        <span id={`${id}-description`} className="mt-0.5 block text-sm text-secondary">
          {description}
        </span>
      </span>
    </button>
  );
}
