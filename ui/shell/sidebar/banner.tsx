/*
 * Lays out a short notice as a row of icon, text and optional action. The text takes the remaining
 * width and may shrink, so the action keeps its place at the end.
 */
import type { ReactNode } from "react";
import { classNames } from "../../kit/class-names.ts";
import { Icon, type IconSource } from "../../kit/icon.tsx";

export interface BannerProps {
  icon: IconSource;
  /**
   * Changes the colours and nothing else; a warning has the same role as any other notice.
   */
  tone?: "default" | "warning";
  /** What the person can do about it. */
  action?: ReactNode;
  children: ReactNode;
}

/** A small notice above the account bar. */
export function Banner({ icon, tone = "default", action, children }: BannerProps) {
  // The status role lets screen readers announce the notice without interrupting.
  return (
    <div
      role="status"
      className={classNames(
        "mx-2 mb-2 flex shrink-0 items-center gap-2 rounded-md px-2.5 py-2 text-sm",
        tone === "warning" ? "bg-warning-subtle text-warning-text" : "bg-fill-ghost-hover",
      )}
    >
      <Icon icon={icon} />
      <div className="min-w-0 flex-1">{children}</div>
      {action}
    </div>
  );
}
