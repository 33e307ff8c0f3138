/*
 * A multi-line text field that takes part in the kit's field: value and disabled state go through
 * `Field.Control`, the remaining attributes straight to the textarea.
 */
import { Field } from "@base-ui/react/field";
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";
import { fieldClass } from "./field-class.ts";

export interface TextAreaProps extends ComponentProps<"textarea"> {
  invalid?: boolean;
}

/**
 * `aria-invalid` is passed only when `invalid` is true; otherwise the surrounding field keeps its
 * say.
 */
export function TextArea({
  invalid = false,
  value,
  defaultValue,
  disabled,
  className,
  ...rest
}: TextAreaProps) {
  return (
    <Field.Control
      value={value}
      defaultValue={defaultValue}
      disabled={disabled}
      {...(invalid && { "aria-invalid": true })}
      render={
        <textarea
          {...rest}
          className={classNames("min-h-20 min-w-0 resize-y py-1.5", fieldClass, className)}
        />
      }
    />
  );
}
