/*
 * Defines the two built-in syntax themes and the list of all themes that can be chosen. One set of
 * scope rules names colour tokens, and each built-in theme looks these up in its own colour table,
 * so both follow the interface colours. The ids of the list then decide whether a chosen theme is
 * still known.
 */
import type { ThemeRegistration } from "shiki/core";
import { bundledThemesInfo } from "shiki/themes";
import type { SyntaxThemes } from "../../client/use-syntax-themes.ts";
import { type ColorName, colorTokens } from "../color-tokens.ts";

export interface SyntaxThemeOption {
  readonly id: string;
  readonly label: string;
  readonly type: "light" | "dark";
}

interface ScopeRule {
  readonly scope: readonly string[];
  /**
   * The name of a token instead of a colour value, so that one rule serves the light and the dark
   * theme.
   */
  readonly color: ColorName;
  readonly fontStyle?: "italic" | "bold";
}

/**
 * Scopes are split at a comma with a space. A space alone stays within its scope:
 * "meta.function-call entity.name.function" is one selector, for a function name inside a call.
 * Without a font style the key is left out altogether.
 */
const rule = (scope: string, color: ColorName, fontStyle?: ScopeRule["fontStyle"]): ScopeRule => ({
  scope: scope.split(", "),
  color,
  ...(fontStyle && { fontStyle }),
});

/** What the built-in themes colour; of two rules that match, the more exact one counts. */
export const syntaxScopeRules: readonly ScopeRule[] = [
  rule("comment, punctuation.definition.comment, string.comment", "code-comment", "italic"),
  rule(
    "punctuation, meta.brace, keyword.operator, punctuation.definition.tag, punctuation.separator",
    "text-secondary",
  ),
  rule("variable, variable.other, meta.object-literal.key, entity.name.variable", "text-primary"),
  rule(
    "keyword, storage, storage.type, storage.modifier, keyword.control, keyword.operator.new, keyword.operator.expression, keyword.operator.logical.python",
    "code-keyword",
  ),
  rule("variable.language, support.variable.language", "code-keyword", "italic"),
  rule(
    "string, punctuation.definition.string, markup.inline.raw, markup.fenced_code",
    "code-string",
  ),
  rule(
    "string.regexp, constant.character.escape, constant.other.placeholder, invalid",
    "danger-text",
  ),
  rule(
    "constant, constant.numeric, constant.language, support.constant, variable.other.enummember, entity.other.attribute-name",
    "warning-text",
  ),
  rule(
    "entity.name.function, support.function, meta.function-call entity.name.function, support.type.property-name, markup.underline.link, markup.link",
    "interactive-text",
  ),
  rule(
    "entity.name.type, entity.name.class, entity.other.inherited-class, support.type, support.class, entity.name.namespace, storage.type.primitive",
    "code-type",
  ),
  rule("entity.name.tag", "diff-removed"),
  rule("markup.heading, entity.name.section", "code-keyword", "bold"),
  rule("markup.bold", "text-primary", "bold"),
  rule("markup.italic", "text-primary", "italic"),
  rule("markup.inserted", "diff-added"),
  rule("markup.deleted", "diff-removed"),
  rule("markup.changed", "diff-modified"),
];

/**
 * The type picks the colour table and also makes the name, so "light" gives "velmora-light". That
 * name has to match the id in the options below and the fallback in resolveSyntaxThemes.
 */
function builtInTheme(type: "light" | "dark", displayName: string): ThemeRegistration {
  const colors = colorTokens[type];
  return {
    name: `velmora-${type}`,
    displayName,
    type,
    fg: colors["text-primary"],
    bg: colors.background,
    colors: {
      "editor.foreground": colors["text-primary"],
      "editor.background": colors.background,
    },
    tokenColors: syntaxScopeRules.map(({ scope, color, fontStyle }) => ({
      scope: [...scope],
      settings: { foreground: colors[color], ...(fontStyle && { fontStyle }) },
    })),
  };
}

/**
 * The highlighter is created with these two and counts their names as loaded from the start, so
 * they are never looked up among the bundled themes.
 */
export const builtInThemes = [
  builtInTheme("light", "Velmora Light"),
  builtInTheme("dark", "Velmora Dark"),
];

/**
 * The built-in themes come first. Whatever is missing from this list can't be used even if a
 * setting names it, since the known ids are taken from here.
 */
export const syntaxThemeOptions: readonly SyntaxThemeOption[] = [
  { id: "velmora-light", label: "Velmora Light", type: "light" },
  { id: "velmora-dark", label: "Velmora Dark", type: "dark" },
  ...bundledThemesInfo.map(({ id, displayName, type }) => ({ id, label: displayName, type })),
];

/**
 * Checking against these ids keeps an unknown one from reaching the loader, where it would fail
 * and leave the code plain.
 */
const knownThemes = new Set(syntaxThemeOptions.map(({ id }) => id));

/** A theme that was chosen once and exists no more gives way to the built-in one. */
export function resolveSyntaxThemes({ light, dark }: SyntaxThemes): SyntaxThemes {
  // Each side gives way on its own: an unknown light theme beside "nord" becomes "velmora-light",
  // and "nord" stays.
  return {
    light: knownThemes.has(light) ? light : "velmora-light",
    dark: knownThemes.has(dark) ? dark : "velmora-dark",
  };
}
