import { createContext, type ReactNode } from "react";
import type { NoticeStep, StepItem } from "../transcript-types.ts";

/** Draws what reached the agent while it worked; the transcript says how. */
export const NoticeStepRendererContext = createContext<(step: NoticeStep) => ReactNode>(() => null);

/** Phrases that the summary of a run of steps ends with. */
export const StepSummaryExtrasContext = createContext<(steps: readonly StepItem[]) => string[]>(
  () => [],
);
