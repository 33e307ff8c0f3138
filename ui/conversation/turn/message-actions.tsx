import type { ReactNode } from "react";
import { classNames } from "../../kit/class-names.ts";

export interface MessageActionsProps {
  align?: "start" | "end";
  children: ReactNode;
}

/** A message's row of actions. It shows once the message is pointed at, or always where nothing points. */
export function MessageActions({ align = "end", children }: MessageActionsProps) {
  return (
    <div
      className={classNames(
        "flex h-6 items-center gap-0.5 text-sm text-muted opacity-0 transition-opacity delay-100",
        "group-hover/message:opacity-100 group-focus-within/message:opacity-100",
        "narrow:opacity-100 pointer-coarse:opacity-100",
        align === "end" ? "self-end" : "self-start",
      )}
    >
      {children}
    </div>
  );
}
