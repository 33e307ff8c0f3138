import { z } from "zod";

export const INLINE_VISUAL_TITLE_MAX = 120;
export const INLINE_VISUAL_DESCRIPTION_MAX = 1000;
export const INLINE_VISUAL_HTML_MAX = 100_000;

/** A small interactive explainer that a model draws in the conversation. */
export const InlineVisual = z.strictObject({
  title: z.string().trim().min(1).max(INLINE_VISUAL_TITLE_MAX),
  /** A self-contained fragment, shown in a sandboxed page. */
  html: z.string().max(INLINE_VISUAL_HTML_MAX).regex(/\S/),
  /** What the visual shows, in plain words. */
  description: z.string().trim().min(1).max(INLINE_VISUAL_DESCRIPTION_MAX),
});
export type InlineVisual = z.infer<typeof InlineVisual>;
