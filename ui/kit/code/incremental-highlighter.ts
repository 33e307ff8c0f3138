/*
 * Turns code into coloured lines without starting over for each piece of a stream. Each
 * highlighter keeps the lines that are complete and the grammar state after them, and colours the
 * rest from there. Finished texts also go into a cache that all highlighters share. The grammar
 * and themes must be loaded before the first call, or tokenizing throws.
 */
import type { SyntaxThemes } from "../../client/use-syntax-themes.ts";
import { type CodeLine, type GrammarState, tokenizeCode } from "./syntax-highlighter.ts";

export const highlightCacheSize = 200;

/** Finished code, coloured: a long conversation that is drawn again doesn't colour it anew. */
const highlightCache = new Map<string, readonly CodeLine[]>();

function remember(key: string, lines: readonly CodeLine[]): void {
  // A Map lists its keys in the order they were added, so the first is the oldest; reading an
  // entry doesn't renew it.
  const [oldest] = highlightCache.keys();
  if (highlightCache.size >= highlightCacheSize && oldest !== undefined)
    highlightCache.delete(oldest);
  highlightCache.set(key, lines);
}

export const plainLines = (code: string): CodeLine[] =>
  code.split("\n").map((content) => [{ content }]);

/**
 * Colours a text that grows: a finished line is coloured once, and only the last one again with each
 * piece that arrives.
 */
export class IncrementalHighlighter {
  /**
   * These four belong together: the lines and the state are those of the prefix, coloured in this
   * context.
   */
  #context = "";
  #prefix = "";
  #lines: readonly CodeLine[] = [];
  #state: GrammarState | undefined;

  highlight(
    code: string,
    language: string,
    themes: SyntaxThemes,
    cacheable: boolean,
  ): readonly CodeLine[] {
    const context = [language, themes.light, themes.dark].join("\0");
    const cacheKey = `${context}\0${code}`;
    const known = highlightCache.get(cacheKey);
    if (known) return known;

    if (context !== this.#context || !code.startsWith(this.#prefix)) {
      this.#context = context;
      this.#prefix = "";
      this.#lines = [];
      this.#state = undefined;
    }
    const cut = code.lastIndexOf("\n") + 1;
    if (cut > this.#prefix.length) {
      // For "a\nb\nc" the cut is 4: "a\nb" is coloured here without its last line feed, which
      // would add an empty line, and "c" is left as the tail.
      const finished = code.slice(this.#prefix.length, cut - 1);
      const { lines, state } = tokenizeCode(finished, language, themes, this.#state);
      this.#lines = [...this.#lines, ...lines];
      this.#state = state;
      this.#prefix = code.slice(0, cut);
    }
    const tail = code.slice(cut);
    // The state after the tail isn't kept, because the tail may still grow and is coloured again
    // from the last line feed.
    const result = tail
      ? [...this.#lines, ...tokenizeCode(tail, language, themes, this.#state).lines]
      : this.#lines;
    if (cacheable && !highlightCache.has(cacheKey)) remember(cacheKey, result);
    return result;
  }
}
