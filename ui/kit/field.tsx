import { Field as Kit } from "@base-ui/react/field";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";

export interface FieldProps {
  label?: ReactNode;
  description?: ReactNode;
  /** What is wrong with the value; shown whenever it is given. */
  error?: ReactNode;
  /** Marks the control without a text, or keeps it unmarked although there is one. */
  invalid?: boolean;
  className?: string;
  /** The control. */
  children: ReactNode;
}

const isGiven = (node: ReactNode) => node !== undefined && node !== null && node !== false;

/** A control with its label, a line of help and its error. */
export function Field({ label, description, error, invalid, className, children }: FieldProps) {
  return (
    <Kit.Root
      invalid={invalid ?? isGiven(error)}
      className={classNames("flex min-w-0 flex-col gap-1.5", className)}
    >
      {isGiven(label) && <Kit.Label className="text-md font-medium">{label}</Kit.Label>}
      {children}
      {isGiven(description) && (
        <Kit.Description className="text-sm text-muted">{description}</Kit.Description>
      )}
      {isGiven(error) && (
        <Kit.Error match className="text-sm text-danger-text">
          {error}
        </Kit.Error>
      )}
    </Kit.Root>
  );
}
