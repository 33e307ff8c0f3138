import type { ReactNode } from "react";

interface Props {
  /** The language, as whoever wrote the code called it. */
  readonly label: string;
  readonly actions: ReactNode;
  readonly children: ReactNode;
}

/** The frame of a block of code; its buttons come forward with the pointer or the keyboard focus. */
export function CodeFrame({ label, actions, children }: Props) {
  return (
    <div
      data-prose-block=""
      className="vm-code group/code relative overflow-hidden rounded-lg bg-code-background inset-ring inset-ring-border"
    >
      <div className="flex h-9 items-center pr-24 pl-3.5 font-ui text-sm text-muted select-none">
        <span className="truncate">{label}</span>
      </div>
      <div className="absolute top-1 right-1 flex gap-0.5 opacity-0 transition-opacity group-focus-within/code:opacity-100 group-hover/code:opacity-100 pointer-coarse:opacity-100">
        {actions}
      </div>
      {children}
    </div>
  );
}
