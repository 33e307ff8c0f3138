import { type ReactNode, useMemo } from "react";
import type { StepItem } from "../transcript-types.ts";
import { toolImages } from "./tool-images.ts";
import { ToolImagesStrip } from "./tool-images-strip.tsx";

interface Props {
  readonly steps: readonly StepItem[];
  readonly children: ReactNode;
}

/** The line of a run of steps, with the pictures that the steps looked at at its end. */
export function StepsWithImages({ steps, children }: Props) {
  const images = useMemo(() => toolImages(steps), [steps]);
  return (
    <div className="flex min-w-0 items-center justify-between gap-3">
      <div className="min-w-0 flex-1">{children}</div>
      <ToolImagesStrip images={images} />
    </div>
  );
}
