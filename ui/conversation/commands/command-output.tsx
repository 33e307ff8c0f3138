import { useLayoutEffect, useRef } from "react";
import { classNames } from "../../kit/class-names.ts";

interface Props {
  readonly text: string;
  /** More of it is coming: the newest line stays in view. */
  readonly live: boolean;
  /** Without a frame of its own. */
  readonly bare?: boolean;
}

export function CommandOutput({ text, live, bare = false }: Props) {
  const block = useRef<HTMLPreElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each piece of text moves the end
  useLayoutEffect(() => {
    if (live && block.current) block.current.scrollTop = block.current.scrollHeight;
  }, [text, live]);
  if (!text) return null;
  return (
    <pre
      ref={block}
      role="log"
      aria-live="off"
      aria-label="Output"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no pointer scrolls it by keys
      tabIndex={0}
      className={classNames(
        "vm-code-text max-h-64 overflow-auto wrap-anywhere whitespace-pre-wrap text-secondary",
        bare ? "py-1" : "px-3 py-2",
      )}
    >
      {text}
    </pre>
  );
}
