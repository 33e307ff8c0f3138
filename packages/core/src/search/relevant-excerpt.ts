import { clean, cutShort, oneLine } from "./clean-text.ts";
import { queryWords } from "./query-words.ts";

const MIN_CHARS = 70;
/** Shorter paragraphs with such words belong to the page's frame. */
const MIN_CHARS_WITH_BOILERPLATE = 220;
const BOILERPLATE =
  /\b(?:cookies?|subscribe|sign in|sign up|log ?in|newsletter|all rights reserved|privacy policy|terms of use|terms of service|advertisement|skip to (?:main )?content|javascript is (?:disabled|required)|enable javascript|accept all)\b/i;
/** Where most pages say what they are about. */
const TOP = 6;
const PARAGRAPHS = 2;
const PARAGRAPH_CHARS = 420;

interface Paragraph {
  readonly text: string;
  readonly position: number;
  readonly score: number;
}

/** The one or two paragraphs of a page that have the most to do with the query. */
export function relevantExcerpt(markdown: string, query: string, max = 700): string | undefined {
  const words = queryWords(query);
  const paragraphs = markdown.split(/\n{2,}/).flatMap((source, position): Paragraph[] => {
    const text = plain(source);
    if (!isProse(text, source)) return [];
    const lower = text.toLowerCase();
    const found = words.filter((word) => lower.includes(word)).length;
    return [{ text, position, score: 3 * found + Number(position < TOP) }];
  });
  if (paragraphs.length === 0) return undefined;

  const fitting = paragraphs
    .filter(({ score }) => score > 1)
    .sort((one, other) => other.score - one.score);
  const chosen = (fitting.length > 0 ? fitting : paragraphs)
    .slice(0, PARAGRAPHS)
    .sort((one, other) => one.position - other.position);
  return cutShort(chosen.map(({ text }) => clean(text, PARAGRAPH_CHARS)).join(" … "), max);
}

function isProse(text: string, source: string): boolean {
  if (text.length < MIN_CHARS) return false;
  const links = source.split("](").length - 1;
  if (links > 3 && 40 * links > text.length) return false;
  return text.length >= MIN_CHARS_WITH_BOILERPLATE || !BOILERPLATE.test(text);
}

/** The text of a Markdown paragraph without its marks. */
const plain = (markdown: string): string =>
  oneLine(
    markdown
      .replace(/!\[[^\]]*\]\([^)]*\)/g, "")
      .replace(/\[([^\]]*)\]\([^)]*\)/g, "$1")
      .replace(/^[#>*\-+\s]+/, "")
      .replace(/\\([\\`*_{}[\]()#+\-.!|>~])/g, "$1")
      .replace(/[*_`]/g, ""),
  );
