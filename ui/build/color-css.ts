import { colorTokens } from "../kit/color-tokens.ts";
import { themeCss } from "../kit/theme-css.ts";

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
  return `@theme inline {\n  --color-*: initial;\n  ${utilityColors()}\n}\n${themeCss()}`;
}
