/*
 * Draws one radio button or checkbox as a full row. The real input is hidden from sight but still
 * takes the focus, the keys and the name for screen readers, while the visible mark is a drawing
 * that they skip. Because a label wraps it all, a click anywhere in the row reaches the input.
 */
import { Check } from "lucide-react";
import type { ReactNode } from "react";
import { classNames } from "../../kit/class-names.ts";
import { Kbd } from "../../kit/kbd.tsx";

export interface OptionRowProps {
  type: "radio" | "checkbox";
  /**
   * Radio rows of one question must share it, or the browser won't treat them as a group.
   */
  name: string;
  label: ReactNode;
  /** The key that chooses it. */
  number?: number | undefined;
  description?: ReactNode;
  /**
   * The caller owns this state: unless `onChange` leads to a new value, the mark stays as it was.
   */
  checked: boolean;
  /**
   * Gets no value, so the caller must know which row it belongs to. A radio button that is already
   * chosen doesn't fire it again.
   */
  onChange: () => void;
}

/** One answer to choose. The whole row can be clicked. */
export function OptionRow(props: OptionRowProps) {
  const { type, name, label, number, description, checked, onChange } = props;
  return (
    <label
      className={classNames(
        "flex cursor-pointer items-start gap-2.5 rounded-md px-2 py-1.5 hover:bg-fill-ghost-hover",
        "has-focus-visible:outline-2 has-focus-visible:outline-focus-ring",
        checked && "bg-fill-ghost-selected",
      )}
    >
      <input type={type} name={name} checked={checked} onChange={onChange} className="sr-only" />
      <span
        aria-hidden
        className={classNames(
          "mt-0.5 grid size-4 shrink-0 place-items-center border border-stronger",
          type === "radio" ? "rounded-full" : "rounded-xs",
          checked && "border-interactive bg-interactive text-on-interactive",
        )}
      >
        {checked &&
          (type === "radio" ? (
            <span className="size-1.5 rounded-full bg-current" />
          ) : (
            <Check size={12} strokeWidth={3} />
          ))}
      </span>
      <span className="min-w-0 flex-1">
        {label}
        {description && <span className="block text-muted text-sm">{description}</span>}
      </span>
      {number !== undefined && <Kbd>{number}</Kbd>}
    </label>
  );
}
