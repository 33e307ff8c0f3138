import type { CSSProperties, KeyboardEvent } from "react";
import { classNames } from "./class-names.ts";
import { splitterKeyValue } from "./splitter-value.ts";
import { Tooltip } from "./tooltip.tsx";
import { useSplitterDrag } from "./use-splitter-drag.ts";

export interface SplitterProps {
  /** `vertical` stands between panes side by side. */
  orientation: "vertical" | "horizontal";
  label: string;
  /** Its place, as a share of the length that `measure` tells. */
  value: number;
  min?: number;
  max?: number;
  measure: () => number;
  /** While it is dragged, at most once a frame: lay the panes out without storing the value. */
  onPreview?: (value: number) => void;
  onCommit: (value: number) => void;
  onReset?: () => void;
  /** The id of the pane whose size it sets. */
  controls?: string;
  id?: string;
  style?: CSSProperties;
  className?: string;
}

const percent = (value: number) => Math.round(value * 100);

export function Splitter({
  orientation,
  label,
  value,
  min = 0,
  max = 1,
  measure,
  onPreview,
  onCommit,
  onReset,
  controls,
  id,
  style,
  className,
}: SplitterProps) {
  const range = { value, min, max, orientation };
  const drag = useSplitterDrag({ ...range, measure, onPreview, onCommit });

  const moveByKey = (event: KeyboardEvent) => {
    const next = splitterKeyValue(event.key, event.shiftKey, range);
    if (next === null) return;
    event.preventDefault();
    if (next !== value) onCommit(next);
  };

  return (
    <Tooltip content="Resize" side={orientation === "vertical" ? "right" : "top"}>
      {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged or focused */}
      <div
        {...drag}
        onKeyDown={moveByKey}
        onDoubleClick={onReset}
        role="separator"
        tabIndex={0}
        id={id}
        style={style}
        aria-label={label}
        aria-orientation={orientation}
        data-orientation={orientation}
        aria-valuenow={percent(value)}
        aria-valuemin={percent(min)}
        aria-valuemax={percent(max)}
        aria-controls={controls}
        className={classNames(
          "group/splitter app-no-drag relative z-1 grid shrink-0 touch-none place-items-center outline-none",
          orientation === "vertical"
            ? "w-2 cursor-col-resize self-stretch"
            : "h-2 cursor-row-resize",
          className,
        )}
      >
        <span
          className={classNames(
            "rounded-full transition-colors group-hover/splitter:bg-(--vm-border-stronger) group-active/splitter:bg-interactive",
            "in-data-[focus=tab]:group-focus/splitter:bg-interactive",
            orientation === "vertical" ? "h-10 max-h-1/2 w-0.5" : "h-0.5 w-10 max-w-1/2",
          )}
        />
      </div>
    </Tooltip>
  );
}
