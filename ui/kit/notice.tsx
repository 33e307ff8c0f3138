/*
 * Lays out an icon, an optional title, the message and an optional action in one coloured band.
 * The tone picks both the colours and the fallback icon from a single table, and the row wraps
 * when space runs short.
 */
import { CircleAlert, CircleCheck, Info, TriangleAlert } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

/**
 * The native `title` is a plain string shown as a tooltip, so it is left out to make room for one
 * that is rendered as content.
 */
export interface NoticeProps extends Omit<ComponentProps<"div">, "title"> {
  tone?: "neutral" | "info" | "success" | "warning" | "danger";
  icon?: IconSource;
  title?: ReactNode;
  /** What to do about it, as a small button. */
  action?: ReactNode;
}

/**
 * Needs an entry for each value of `tone`, since the lookup has no fallback.
 */
const tones = {
  neutral: { icon: Info, look: "bg-fill-ghost-hover text-secondary" },
  info: { icon: Info, look: "bg-interactive-subtle text-interactive-text" },
  success: { icon: CircleCheck, look: "bg-success-subtle text-success-text" },
  warning: { icon: TriangleAlert, look: "bg-warning-subtle text-warning-text" },
  danger: { icon: CircleAlert, look: "bg-danger-subtle text-danger-text" },
};

/** A band that says what happened, beside what it concerns. */
export function Notice({
  tone = "neutral",
  icon,
  title,
  action,
  className,
  children,
  ...rest
}: NoticeProps) {
  // An `icon` from the caller replaces the tone's icon but leaves its colours.
  return (
    <div
      {...rest}
      className={classNames(
        "flex flex-wrap items-center gap-x-2.5 gap-y-2 rounded-lg px-3.5 py-2.5",
        tones[tone].look,
        className,
      )}
    >
      <Icon icon={icon ?? tones[tone].icon} className="mt-0.5 self-start" />
      <div className="min-w-40 flex-1 wrap-anywhere">
        {title && <span className="font-name">{title} </span>}
        {children}
      </div>
      {action}
    </div>
  );
}
