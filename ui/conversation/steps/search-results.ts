/*
 * Cuts the answer of a web search at its blank lines and sorts each block: the line about the
 * engine, a numbered result, or a remark. `resultRow` decides whether a block is a result by
 * returning null for anything else.
 */
import {
  NO_SEARCH_RESULTS,
  SEARCH_PAGE,
  SEARCH_PUBLISHED,
  SEARCH_SOURCE,
  SEARCH_VIA_LINE,
} from "@velmora/protocol/tool-texts";

export interface SearchResultRow {
  readonly title: string;
  readonly url: string;
  readonly host: string;
  readonly snippet: string;
  /** When and by whom it was published, as far as the engine told. */
  readonly published: string;
}

export interface SearchResults {
  readonly rows: readonly SearchResultRow[];
  readonly via: string | null;
  readonly cached: boolean;
  readonly note: string | null;
}

/** Reads the answer of a web search back into its results. */
export function parseSearchResults(text: string): SearchResults {
  const rows: SearchResultRow[] = [];
  const notes: string[] = [];
  let via: string | null = null;
  let cached = false;
  for (const block of text.split(/\n{2,}/)) {
    const words = block.trim();
    // Tested first, so that this line ends up neither among the rows nor among the remarks.
    const engine = SEARCH_VIA_LINE.exec(words);
    const row = engine ? null : resultRow(block);
    if (engine) {
      via = engine[1] ?? null;
      cached = engine[2] !== undefined;
    } else if (row) rows.push(row);
    else if (words && !words.startsWith(NO_SEARCH_RESULTS)) notes.push(words);
  }
  // Remarks are kept only beside results; without rows, or with nothing to join, the note is null.
  return { rows, via, cached, note: (rows.length > 0 && notes.join(" ")) || null };
}

function resultRow(block: string): SearchResultRow | null {
  const [first = "", second = "", ...more] = block.split("\n").map((line) => line.trim());
  // "3. Bread" gives "Bread". A block without such a number, or without a web address on its
  // second line, is no result.
  const title = /^\d+\. (.*)$/.exec(first)?.[1];
  const [url = ""] = second.split(/\s/, 1);
  if (title === undefined || !/^https?:\/\//.test(url)) return null;
  const labels = [SEARCH_PUBLISHED, SEARCH_SOURCE, SEARCH_PAGE];
  const labelOf = (line: string) => labels.find((label) => line.startsWith(label));
  // A line with the page label is passed over here and left out of the snippet too, so it shows up
  // nowhere.
  const origin = more.find((line) =>
    [SEARCH_PUBLISHED, SEARCH_SOURCE].includes(labelOf(line) ?? ""),
  );
  return {
    title,
    url,
    host: URL.parse(url)?.hostname.replace(/^www\./, "") ?? url,
    snippet: more.filter((line) => !labelOf(line)).join(" "),
    published: origin?.slice(labelOf(origin)?.length) ?? "",
  };
}
