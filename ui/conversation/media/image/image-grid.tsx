import type { CSSProperties, ReactNode } from "react";
import { classNames } from "../../../kit/class-names.ts";
import { reducedMotionClass } from "../../../kit/motion-classes.ts";
import type { MediaShape } from "../media-shape.ts";
import { type ImageGridShape, imageGridLayout } from "./image-grid-layout.ts";

interface Props {
  shapes: readonly MediaShape[];
  /** Cells come in one after another. */
  entering: boolean;
  cell: (index: number) => ReactNode;
}

/** The first cell of these is larger than those that follow. */
const firstCell: Partial<Record<ImageGridShape, string>> = {
  "hero-top": "col-span-2",
  "hero-side":
    "@min-[520px]/grid:row-span-2 @min-[520px]/grid:aspect-auto! @max-[520px]/grid:col-span-2",
};

/** Pictures side by side, each in its own shape, together no higher than one alone. */
export function ImageGrid({ shapes, entering, cell }: Props) {
  const { shape, columns, narrowColumns, width } = imageGridLayout(shapes);
  const style = { width, "--columns": columns, "--narrow-columns": narrowColumns } as CSSProperties;
  return (
    <div className="@container/grid">
      <div
        style={style}
        className="grid grid-cols-(--columns) gap-2 transition-[width] duration-300 @max-[520px]/grid:grid-cols-(--narrow-columns)"
      >
        {shapes.map(({ width, height }, index) => (
          <div
            // biome-ignore lint/suspicious/noArrayIndexKey: a picture takes the place that was kept for it
            key={index}
            style={{
              aspectRatio: `${width} / ${height}`,
              ...(entering && { animationDelay: `${index * 40}ms` }),
            }}
            className={classNames(
              "group/tile @container/tile relative overflow-hidden rounded-lg bg-fill-ghost-hover",
              entering && ["animate-tile-in", reducedMotionClass],
              index === 0 && firstCell[shape],
            )}
          >
            {cell(index)}
          </div>
        ))}
      </div>
    </div>
  );
}
