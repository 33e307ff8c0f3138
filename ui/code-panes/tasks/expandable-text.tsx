/*
 * Clamps a text to ten lines and offers a toggle only if something is cut off, which it learns by
 * measuring the drawn paragraph.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { classNames } from "../../kit/class-names.ts";
import { TextButton } from "../../kit/text-button.tsx";

/** A long text, at first its first ten lines. */
export function ExpandableText({ text }: { text: string }) {
  const paragraph = useRef<HTMLParagraphElement>(null);
  const [expanded, setExpanded] = useState(false);
  const [overflows, setOverflows] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another height
  useLayoutEffect(() => {
    const element = paragraph.current;
    // Measured only while clamped, since an expanded paragraph has nothing hidden. One pixel of
    // difference is allowed for rounding: 201 against 200 doesn't overflow, 202 does.
    if (element && !expanded) setOverflows(element.scrollHeight > element.clientHeight + 1);
  }, [text, expanded]);
  return (
    <div>
      <p
        ref={paragraph}
        className={classNames("whitespace-pre-wrap break-words", !expanded && "line-clamp-10")}
      >
        {text}
      </p>
      {(overflows || expanded) && (
        <TextButton onClick={() => setExpanded(!expanded)}>
          {expanded ? "Show less" : "Show more"}
        </TextButton>
      )}
    </div>
  );
}
