import { useEffect, useMemo, useReducer, useState } from "react";
import { type SyntaxThemes, useSyntaxThemes } from "../../client/use-syntax-themes.ts";
import { highlightLanguageId } from "./code-languages.ts";
import { IncrementalHighlighter, plainLines } from "./incremental-highlighter.ts";
import { type CodeLine, ensureHighlighter, highlighterReady } from "./syntax-highlighter.ts";
import { resolveSyntaxThemes } from "./syntax-themes.ts";

/**
 * The lines of code to show: plain until the highlighter is there, and for languages that it doesn't know.
 * Say that code is cacheable once no more of it arrives.
 */
export function useHighlightedLines(
  code: string,
  languageLabel: string,
  cacheable: boolean,
  chosenThemes?: SyntaxThemes,
): readonly CodeLine[] {
  const [highlighter] = useState(() => new IncrementalHighlighter());
  const windowThemes = useSyntaxThemes();
  const { light, dark } = resolveSyntaxThemes(chosenThemes ?? windowThemes);
  const language = highlightLanguageId(languageLabel);
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const ready = language !== null && highlighterReady(language, { light, dark });

  useEffect(() => {
    if (language === null || ready) return;
    let gone = false;
    // Without a highlighter the lines stay plain, which is all that a failure means here.
    ensureHighlighter(language, { light, dark }).then(
      () => gone || drawAgain(),
      () => undefined,
    );
    return () => {
      gone = true;
    };
  }, [language, light, dark, ready]);

  return useMemo(
    () =>
      ready ? highlighter.highlight(code, language, { light, dark }, cacheable) : plainLines(code),
    [highlighter, code, language, light, dark, ready, cacheable],
  );
}
