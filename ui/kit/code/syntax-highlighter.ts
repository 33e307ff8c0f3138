import type { GrammarState, HighlighterCore } from "shiki/core";
import { bundledLanguages } from "shiki/langs";
import { bundledThemes } from "shiki/themes";
import type { SyntaxThemes } from "../../client/use-syntax-themes.ts";
import { builtInThemes } from "./syntax-themes.ts";

export type { GrammarState };

export interface CodeToken {
  readonly content: string;
  /** The colours for both themes as style variables; the stylesheet picks one. */
  readonly style?: Readonly<Record<string, string>> | undefined;
}
export type CodeLine = readonly CodeToken[];

/** Grammars and themes that are loaded or on their way; a failed one may be asked for again. */
const loads = new Map<string, Promise<void>>();
const loaded = new Set(builtInThemes.map(({ name }) => `theme:${name}`));
let core: HighlighterCore | null = null;
let creation: Promise<HighlighterCore> | null = null;

async function createCore(): Promise<HighlighterCore> {
  const [{ createHighlighterCore }, { createJavaScriptRegexEngine }] = await Promise.all([
    import("shiki/core"),
    import("shiki/engine/javascript"),
  ]);
  // A pattern that the browser can't run costs a colour or two, not the whole grammar.
  const engine = createJavaScriptRegexEngine({ forgiving: true });
  return createHighlighterCore({ themes: builtInThemes, langs: [], engine });
}

function theCore(): Promise<HighlighterCore> {
  creation ??= createCore().catch((error: unknown) => {
    creation = null;
    throw error;
  });
  return creation;
}

function loadOnce(
  key: string,
  load: (highlighter: HighlighterCore) => Promise<void>,
): Promise<void> {
  const known = loads.get(key);
  if (known || loaded.has(key)) return known ?? Promise.resolve();
  const loading = theCore()
    .then(load)
    .then(() => {
      loaded.add(key);
    })
    .finally(() => loads.delete(key));
  loads.set(key, loading);
  return loading;
}

function loadTheme(id: string): Promise<void> {
  return loadOnce(`theme:${id}`, async (highlighter) => {
    await highlighter.loadTheme(bundledThemes[id as keyof typeof bundledThemes]);
  });
}

/** Loads what colouring this language in these themes still lacks. */
export async function ensureHighlighter(language: string, themes: SyntaxThemes): Promise<void> {
  const [highlighter] = await Promise.all([
    theCore(),
    loadOnce(`lang:${language}`, async (created) => {
      await created.loadLanguage(bundledLanguages[language as keyof typeof bundledLanguages]);
    }),
    loadTheme(themes.light),
    loadTheme(themes.dark),
  ]);
  core = highlighter;
}

export function highlighterReady(language: string, { light, dark }: SyntaxThemes): boolean {
  const keys = [`lang:${language}`, `theme:${light}`, `theme:${dark}`];
  return core !== null && keys.every((key) => loaded.has(key));
}

export function syntaxThemeColors(id: string): { fg: string; bg: string } | null {
  if (!core || !loaded.has(`theme:${id}`)) return null;
  const { fg, bg } = core.getTheme(id);
  return { fg, bg };
}

/** Colours code for both themes at once, from where an earlier piece of it ended. */
export function tokenizeCode(
  code: string,
  language: string,
  themes: SyntaxThemes,
  from?: GrammarState,
): { lines: CodeLine[]; state: GrammarState | undefined } {
  if (!core) throw new Error("The highlighter isn't loaded yet.");
  const { tokens, grammarState } = core.codeToTokens(code, {
    lang: language,
    themes: { ...themes },
    defaultColor: false,
    ...(from && { grammarState: from }),
  });
  const lines = tokens.map((line) =>
    line.map(({ content, htmlStyle }) => ({ content, style: htmlStyle })),
  );
  return { lines, state: grammarState };
}
