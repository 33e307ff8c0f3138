/**
 * The size is in `em`, so inline code scales with the text around it.
 */
export const inlineCodeClass =
  "rounded-xs bg-code-inline-background px-1 py-px font-mono text-[0.86em] font-medium [font-variant-ligatures:none] wrap-anywhere";
