import { type ColorTable, colorTokens } from "../kit/color-tokens.ts";

const variables = (table: ColorTable) =>
  Object.entries(table)
    .map(([name, value]) => `--vm-${name}: ${value};`)
    .join("");

/**
 * The `--vm-*` variables of both themes. A page starts with the theme `system`, so that a start in the
 * dark doesn't flash white before the person's preferences are known.
 */
function themeRules(): string {
  const light = `${variables(colorTokens.light)} color-scheme: light;`;
  const dark = `${variables(colorTokens.dark)} color-scheme: dark;`;
  return [
    `:root, [data-theme="light"] { ${light} }`,
    `@media (prefers-color-scheme: dark) { :root[data-theme="system"] { ${dark} } }`,
    `[data-theme="dark"] { ${dark} }`,
  ].join("\n");
}

/** Text and border colours drop the word that their class says already: `text-muted`, `border-subtle`. */
function utilityColors(): string {
  return Object.keys(colorTokens.light)
    .map((name) => {
      const value = `var(--vm-${name})`;
      if (name.startsWith("text-")) return `--text-color-${name.slice(5)}: ${value};`;
      if (name.startsWith("border-")) return `--border-color-${name.slice(7)}: ${value};`;
      return `--color-${name}: ${value};`;
    })
    .join("\n  ");
}

/** What the stylesheet says of all colours. */
export function colorCss(): string {
  return `@theme inline {\n  --color-*: initial;\n  ${utilityColors()}\n}\n${themeRules()}`;
}
