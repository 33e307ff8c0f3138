import "katex/dist/katex.min.css";
import katex from "katex";
import { useMemo } from "react";

export interface MathProps {
  readonly tex: string;
  /** A block of its own, not a formula within a line. */
  readonly display: boolean;
}

/** Loaded with the first formula: the typesetter and its fonts are large. */
export default function MathRenderer({ tex, display }: MathProps) {
  const html = useMemo(
    () =>
      katex.renderToString(tex, {
        displayMode: display,
        throwOnError: false,
        strict: false,
        errorColor: "var(--vm-danger-text)",
      }),
    [tex, display],
  );
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes what it is given
  return <span dangerouslySetInnerHTML={{ __html: html }} />;
}
