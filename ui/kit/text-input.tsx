/*
 * A single-line input joined to the kit's field, with the shared field look.
 */
import { Field } from "@base-ui/react/field";
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";
import { fieldClass } from "./field-class.ts";

export interface TextInputProps extends ComponentProps<"input"> {
  invalid?: boolean;
}

/**
 * `rest` is spread after the `invalid` flag, so an `aria-invalid` from the caller wins over it.
 */
export function TextInput({ invalid = false, className, ...rest }: TextInputProps) {
  return (
    <Field.Control
      {...(invalid && { "aria-invalid": true })}
      {...rest}
      className={classNames("h-8 min-w-0", fieldClass, className)}
    />
  );
}
