/*
 * Shows a value as indented JSON in a scrolling box, dimmed while it loads and replaced by the
 * message when there is an error.
 */
import { classNames } from "../../kit/class-names.ts";
import { formatMegabytes } from "./report-texts.ts";

/**
 * Counted in characters of the indented text: 200,000 are shown whole, while 200,001 are cut and
 * followed by a line with the full size.
 */
const longestShown = 200_000;

interface Props {
  readonly value: unknown;
  readonly loading: boolean;
  readonly error: Error | null;
}

/** Exactly what would be sent. */
export function JsonPreview({ value, loading, error }: Props) {
  return (
    <pre
      // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no pointer scrolls it by keys
      tabIndex={0}
      className={classNames(
        "vm-code-text max-h-72 overflow-auto rounded-md bg-code-background px-3 py-2 wrap-anywhere whitespace-pre-wrap transition-opacity",
        loading && "opacity-60",
        error && "text-danger-text",
      )}
    >
      {error ? error.message : previewText(value, loading)}
    </pre>
  );
}

function previewText(value: unknown, loading: boolean): string {
  // Nothing to show has two meanings, told apart by `loading`. A value that is already there stays
  // visible while a newer one loads.
  if (value === null || value === undefined) return loading ? "Collecting…" : "Nothing yet.";
  const text = JSON.stringify(value, null, 2);
  if (text.length <= longestShown) return text;
  return `${text.slice(0, longestShown)}\n… (${formatMegabytes(text.length)} in all)`;
}
