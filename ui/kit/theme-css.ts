import { type ColorTable, colorTokens } from "./color-tokens.ts";

const variables = (table: ColorTable) =>
  Object.entries(table)
    .map(([name, value]) => `--vm-${name}: ${value};`)
    .join("");

/**
 * The `--vm-*` variables of both themes. A page starts with the theme `system`, so that a start in the
 * dark doesn't flash white before the person's preferences are known.
 */
export function themeCss(): string {
  const light = `${variables(colorTokens.light)} color-scheme: light;`;
  const dark = `${variables(colorTokens.dark)} color-scheme: dark;`;
  return [
    `:root, [data-theme="light"] { ${light} }`,
    `@media (prefers-color-scheme: dark) { :root[data-theme="system"] { ${dark} } }`,
    `[data-theme="dark"] { ${dark} }`,
  ].join("\n");
}
