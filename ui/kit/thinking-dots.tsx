/*
 * Three dots that pulse one after another, named as an image or hidden as decoration.
 */
import { classNames } from "./class-names.ts";
import { reducedMotionClass } from "./motion-classes.ts";

export interface ThinkingDotsProps {
  label?: string;
  className?: string;
}

/**
 * With a cycle of 1.2s, each dot starts 150ms, an eighth of a turn, after the one before. The
 * delays also serve as keys, so they must differ. An empty `label` counts as none.
 */
export function ThinkingDots({ label, className }: ThinkingDotsProps) {
  return (
    <span
      data-thinking-dots=""
      {...(label ? { role: "img", "aria-label": label } : { "aria-hidden": true })}
      className={classNames(
        "inline-flex size-3.5 shrink-0 items-center justify-between text-brand-mark",
        className,
      )}
    >
      {[0, 150, 300].map((delay) => (
        <span
          key={delay}
          style={{ animationDelay: `${delay}ms` }}
          className={classNames(
            "size-[3px] animate-[vm-thinking-dot_1.2s_ease-in-out_infinite] rounded-full bg-current",
            reducedMotionClass,
          )}
        />
      ))}
    </span>
  );
}
