import type { ComponentProps, SyntheticEvent } from "react";
import { type ButtonLook, buttonClass } from "./button-class.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { Spinner } from "./spinner.tsx";

export interface ButtonProps extends ComponentProps<"button">, ButtonLook {
  leadingIcon?: IconSource;
  trailingIcon?: IconSource;
  /** Shows a spinner in place of the label, keeps the width and takes no clicks. */
  loading?: boolean;
}

const swallow = (event: SyntheticEvent) => {
  event.preventDefault();
  event.stopPropagation();
};

/** An inert button keeps the focus, so it can't be `disabled`; it must not open a popup either. */
const inertHandlers = {
  onClick: swallow,
  onMouseDown: undefined,
  onPointerDown: undefined,
  onKeyDown: undefined,
};

export function Button({
  variant,
  size,
  iconOnly,
  floating,
  leadingIcon,
  trailingIcon,
  loading = false,
  className,
  children,
  type = "button",
  "aria-disabled": ariaDisabled,
  ...rest
}: ButtonProps) {
  const inert = loading || ariaDisabled === true || ariaDisabled === "true";
  return (
    <button
      {...rest}
      {...(inert && inertHandlers)}
      type={type}
      aria-disabled={inert || undefined}
      aria-busy={loading || undefined}
      className={buttonClass({ variant, size, iconOnly, floating }, className)}
    >
      {leadingIcon && <Icon icon={leadingIcon} />}
      {children}
      {trailingIcon && <Icon icon={trailingIcon} />}
      {loading && (
        <span data-spinner="" className="absolute inset-0 grid place-items-center">
          <Spinner />
        </span>
      )}
    </button>
  );
}
