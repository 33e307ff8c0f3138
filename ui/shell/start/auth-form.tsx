import type { ComponentProps } from "react";
import { classNames } from "../../kit/class-names.ts";

/** A form that fills an `AuthCard`. The browser's own checks are off: each field says what it lacks. */
export function AuthForm({ className, ...rest }: ComponentProps<"form">) {
  return <form noValidate {...rest} className={classNames("flex flex-col gap-4 p-6", className)} />;
}
