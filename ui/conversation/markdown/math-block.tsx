/*
 * Draws a formula with a typesetter that is loaded on demand. A display formula gets a box that
 * scrolls sideways when it is too wide; one within a line stays bare.
 */
import { lazy, Suspense } from "react";
import { inlineCodeClass } from "./inline-code-class.ts";
import type { MathProps } from "./math-renderer.tsx";

/**
 * The import of MathProps is a type and vanishes at build time, so this is what loads the
 * typesetter.
 */
const MathRenderer = lazy(() => import("./math-renderer.tsx"));

/** A formula; its source until the typesetter is there. */
export function MathBlock({ tex, display }: MathProps) {
  const formula = (
    <Suspense fallback={<code className={inlineCodeClass}>{tex}</code>}>
      <MathRenderer tex={tex} display={display} />
    </Suspense>
  );
  if (!display) return formula;
  return (
    <div data-prose-block="" className="overflow-x-auto overflow-y-hidden py-1">
      {formula}
    </div>
  );
}
