/*
 * Centres a placeholder made of an optional icon, title, description and action, stacked in that
 * order.
 */
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

export interface EmptyStateProps {
  icon?: IconSource;
  title?: ReactNode;
  /** What belongs here. */
  description?: ReactNode;
  /** The one step to it, as a button. */
  action?: ReactNode;
  className?: string;
}

/**
 * Each part is tested before its wrapper is drawn, so one that isn't given leaves no empty
 * paragraph or stray margin behind.
 */
export function EmptyState({ icon, title, description, action, className }: EmptyStateProps) {
  return (
    <div
      className={classNames(
        "flex flex-col items-center gap-1 px-6 py-10 text-center text-balance",
        className,
      )}
    >
      {icon && <Icon icon={icon} size="md" className="mb-2 text-muted" />}
      {title && <p className="font-name">{title}</p>}
      {description && <p className="max-w-96 text-muted">{description}</p>}
      {action && <div className="mt-3">{action}</div>}
    </div>
  );
}
