/*
 * Checks the highlighting code against the real highlighter: streaming, the cache, loading themes
 * and naming languages. The setup hook loads TypeScript with both built-in themes first, since
 * tokenizing throws before that. The loaded highlighter and the cache are shared by the whole
 * module.
 */
import { beforeAll, expect, test } from "vitest";
import { highlightLanguageId, isShellLanguage } from "./code-languages.ts";
import { highlightCacheSize, IncrementalHighlighter } from "./incremental-highlighter.ts";
import {
  type CodeLine,
  ensureHighlighter,
  highlighterReady,
  syntaxThemeColors,
  tokenizeCode,
} from "./syntax-highlighter.ts";
import { resolveSyntaxThemes } from "./syntax-themes.ts";

const themes = { light: "velmora-light", dark: "velmora-dark" };
const text = (lines: readonly CodeLine[]) =>
  lines.map((line) => line.map(({ content }) => content).join(""));
/**
 * Tokens can carry spaces around a word, so the content is trimmed before it is compared.
 */
const colorOf = (lines: readonly CodeLine[], content: string) =>
  lines.flat().find((token) => token.content.trim() === content)?.style?.["--shiki-light"];

beforeAll(async () => {
  // The built-in themes count as loaded from the start, but neither the grammar nor the
  // highlighter itself is there yet.
  expect(highlighterReady("typescript", themes)).toBe(false);
  await ensureHighlighter("typescript", themes);
});

test("text that streams in is coloured as the finished text would be, line by line", () => {
  // The comment spans three lines, so the second and third get the right colour only if the
  // grammar state is carried across line feeds.
  const code = "/* one\ntwo\nthree */ let a\n// the end";
  const whole = tokenizeCode(code, "typescript", themes).lines;
  const highlighter = new IncrementalHighlighter();
  const finished: CodeLine[] = [];
  for (let end = 1; end <= code.length; end++) {
    const lines = highlighter.highlight(code.slice(0, end), "typescript", themes, false);
    // A finished line keeps its identity, so that it isn't drawn again.
    for (const [index, line] of finished.entries()) expect(lines[index]).toBe(line);
    // Right after a line feed there is no unfinished tail, so all the lines returned are finished
    // ones.
    if (code[end - 1] === "\n") finished.push(...lines.slice(finished.length));
    if (end === code.length) expect(lines).toEqual(whole);
  }
  expect(text(finished)).toEqual(["/* one", "two", "three */ let a"]);

  // Another text or another theme starts over instead of going on in the middle of a string.
  const replaced = highlighter.highlight("const b = 1", "typescript", themes, false);
  expect(colorOf(replaced, "const")).toBe("#92452B");
});

test("the newest 200 finished texts are coloured only once", () => {
  // A new highlighter for each call has no lines of its own, so getting the same array back proves
  // that it came from the shared cache.
  const highlight = (code: string) =>
    new IncrementalHighlighter().highlight(code, "typescript", themes, true);
  const first = highlight("let n0");
  expect(highlight("let n0")).toBe(first);
  // "let n0" takes the first of 200 places and n1 to n199 fill the rest; n200 then pushes it out.
  for (let n = 1; n <= highlightCacheSize; n++) highlight(`let n${n}`);
  expect(highlight("let n0")).not.toBe(first);
});

test("a theme is loaded when it is first asked for, and an unknown one gives way", async () => {
  expect(syntaxThemeColors("nord")).toBeNull();
  await ensureHighlighter("typescript", { ...themes, dark: "nord" });
  expect(syntaxThemeColors("nord")).toEqual({ fg: "#d8dee9ff", bg: "#2e3440ff" });
  expect(resolveSyntaxThemes({ light: "gone-since", dark: "nord" })).toEqual({
    light: "velmora-light",
    dark: "nord",
  });
  // No bundled theme has this id, so its load fails and the whole request with it.
  await expect(ensureHighlighter("typescript", { ...themes, dark: "gone" })).rejects.toThrow();
});

test("languages are found by what people and models write above a code block", () => {
  // "toString" is a property that every plain object inherits; it must not pass for a language.
  expect([" Python ", "ts", "toString", "made-up", ""].map(highlightLanguageId)).toEqual([
    "python",
    "ts",
    null,
    null,
    null,
  ]);
  expect([" Bash ", "pwsh", "python"].map(isShellLanguage)).toEqual([true, true, false]);
});
