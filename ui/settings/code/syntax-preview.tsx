/*
 * Draws a small code change in a given syntax theme. The sample is highlighted as one joined text,
 * and the resulting tokens are then paired by index with the numbered and marked lines, so sample
 * and lines must keep the same order and count.
 */
import { classNames } from "../../kit/class-names.ts";
import { CodeLineTokens } from "../../kit/code/line-tokens.tsx";
import { syntaxThemeColors } from "../../kit/code/syntax-highlighter.ts";
import { useHighlightedLines } from "../../kit/code/use-highlighted-lines.ts";

/** As a change shows them: with their numbers, and what was taken out and put in. */
export const SYNTAX_PREVIEW_LINES = [
  { number: 1, mark: " ", text: "function greet(name: string) {" },
  { number: 2, mark: "-", text: "  return 'Hello, ' + name;" },
  { number: 2, mark: "+", text: "  return `Hello, $" + "{name}!`;" },
  { number: 3, mark: " ", text: "}" },
] as const;

/**
 * The marks are left out, so the highlighter sees code and not a diff. An entry whose text held a
 * line break would shift the tokens of all entries after it.
 */
export const SYNTAX_PREVIEW_SAMPLE = SYNTAX_PREVIEW_LINES.map(({ text }) => text).join("\n");

/**
 * Keyed by the `mark` of a preview line; a new kind of mark needs an entry here as well.
 */
const looks = {
  " ": { line: "", mark: "" },
  "-": {
    line: "bg-[color-mix(in_srgb,var(--vm-diff-removed)_16%,transparent)]",
    mark: "text-diff-removed",
  },
  "+": {
    line: "bg-[color-mix(in_srgb,var(--vm-diff-added)_16%,transparent)]",
    mark: "text-diff-added",
  },
};

export function SyntaxPreview({ theme, label }: { theme: string; label: string }) {
  // The same theme fills both slots, so the preview keeps its colours whether the window is light
  // or dark.
  const lines = useHighlightedLines(SYNTAX_PREVIEW_SAMPLE, "ts", true, {
    light: theme,
    dark: theme,
  });
  const colors = syntaxThemeColors(theme);
  // As an image with a label, the sample is announced by that label instead of being read out as
  // code. Without theme colours there is no inline style, and the `bg-code-background` class shows
  // through.
  return (
    <div
      role="img"
      aria-label={label}
      style={colors ? { background: colors.bg, color: colors.fg } : undefined}
      className="overflow-hidden rounded-md border border-border bg-code-background py-2 font-mono text-sm leading-5 [font-variant-ligatures:none]"
    >
      {SYNTAX_PREVIEW_LINES.map(({ number, mark, text }, index) => (
        <div key={text} className={classNames("flex", looks[mark].line)}>
          <span className="w-8 shrink-0 text-right opacity-50">{number}</span>
          <span className={classNames("w-6 shrink-0 text-center", looks[mark].mark)}>{mark}</span>
          <span className="min-w-0 truncate whitespace-pre">
            <CodeLineTokens line={lines[index] ?? []} />
          </span>
        </div>
      ))}
    </div>
  );
}
