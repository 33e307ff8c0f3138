/*
 * Lays out one titled block of settings: a heading with optional description and action, then the
 * content. Children are spaced apart, except that a framed row directly after another framed row
 * gets no gap, so such rows join up.
 */
import { type ReactNode, useId } from "react";
import { classNames } from "../kit/class-names.ts";
import { flashClass } from "./flash-class.ts";

export interface SettingsSectionProps {
  title: ReactNode;
  /** Makes it a place that the search leads to. */
  id?: string;
  description?: ReactNode;
  /** Stands at the end of the heading. */
  action?: ReactNode;
  children?: ReactNode;
}

export function SettingsSection({
  title,
  id,
  description,
  action,
  children,
}: SettingsSectionProps) {
  // The title can be any node, so the section takes its accessible name from the rendered heading
  // instead of a string. This id is separate from the id prop, which only becomes a data attribute
  // and turns on the flash styling.
  const heading = useId();
  return (
    <section
      aria-labelledby={heading}
      data-setting-row={id}
      className={classNames(
        "rounded-lg",
        id && [flashClass, "data-flash:shadow-[0_0_0_8px_var(--vm-interactive-subtle)]"],
      )}
    >
      <header className="mb-2.5 flex min-h-7 flex-wrap items-center gap-x-4 gap-y-2">
        <div className="min-w-40 flex-1">
          <h3 id={heading} className="font-name">
            {title}
          </h3>
          {description && <p className="mt-0.5 text-sm text-muted">{description}</p>}
        </div>
        {action}
      </header>
      <div className="[&>*+*:not(.framed-row+.framed-row)]:mt-3">{children}</div>
    </section>
  );
}
