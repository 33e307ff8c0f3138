import type { ComponentProps } from "react";
import { classNames } from "../kit/class-names.ts";
import { IconButton } from "../kit/icon-button.tsx";

/** A small control at the end of a section's heading. */
export function HeaderButton({ className, ...rest }: ComponentProps<typeof IconButton>) {
  return <IconButton size="xs" {...rest} className={classNames("text-muted", className)} />;
}
