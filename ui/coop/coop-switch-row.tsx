/*
 * Draws a setting as a row with its label and description beside a switch, whose state belongs to
 * the caller.
 */
import { type ReactNode, useId } from "react";
import { Switch } from "../kit/switch.tsx";

export interface CoopSwitchRowProps {
  label: string;
  description?: string | undefined;
  checked: boolean;
  disabled?: boolean;
  onChange: (on: boolean) => void;
  /** What belongs to it, below. */
  children?: ReactNode;
}

export function CoopSwitchRow(props: CoopSwitchRowProps) {
  const { label, description, checked, disabled, onChange, children } = props;
  // Several rows can stand on one page, so each description needs an id of its own. The switch
  // refers to it only when there is a description, as the id would otherwise point to no element.
  const descriptionId = useId();
  return (
    <div>
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <p>{label}</p>
          {description && (
            <p id={descriptionId} className="text-muted text-sm">
              {description}
            </p>
          )}
        </div>
        <Switch
          aria-label={label}
          {...(description && { "aria-describedby": descriptionId })}
          checked={checked}
          disabled={disabled}
          onCheckedChange={onChange}
        />
      </div>
      {children}
    </div>
  );
}
