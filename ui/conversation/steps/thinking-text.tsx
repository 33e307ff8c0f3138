import { Fragment } from "react";
import { classNames } from "../../kit/class-names.ts";

/** A model's thoughts as it wrote them; a line in bold alone is one of its headings. */
export function ThinkingText({ text, className }: { text: string; className?: string }) {
  return (
    <div
      className={classNames(
        "border-l-2 border-strong pl-3.5 font-chat text-md wrap-anywhere whitespace-pre-wrap text-muted",
        className,
      )}
    >
      {text.split("\n").map((line, index) => {
        const heading = /^\s*\*\*([^*]+)\*\*\s*$/.exec(line)?.[1];
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines only grow at the end
          <Fragment key={index}>
            {index > 0 && "\n"}
            {heading ? <strong className="font-semibold text-secondary">{heading}</strong> : line}
          </Fragment>
        );
      })}
    </div>
  );
}
