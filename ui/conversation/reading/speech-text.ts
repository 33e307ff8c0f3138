/** What is read aloud of a reply's markdown: its sentences, without code, addresses and marks. */
export function speechText(markdown: string): string {
  // The order counts. Code blocks go first, so that their content isn't taken for markdown; images
  // go before links, or their "!" would stay; dashed table rows go before the bars they are known
  // by. Full stops are added while line breaks still exist.
  return markdown
    .replace(/^(```|~~~)[\s\S]*?(?:\n\1.*$|(?![\s\S]))/gm, "")
    .replace(/\$\$[\s\S]*?\$\$/g, "")
    .replace(/!\[[^\]]*\]\([^)]*\)/g, "")
    .replace(/\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/<https?:[^>]*>/gi, "")
    .replace(/https?:\/\/\S*/gi, "")
    .replace(/`([^`]*)`/g, "$1")
    .replace(/^\s{0,3}(?:#{1,6}|>|[-*+]|\d+[.)])\s+/gm, "")
    .replace(/^ *\|? *:?---.*$/gm, "")
    .replace(/\|/g, ", ")
    .replace(/(^|[^\p{L}\p{N}])(\*\*|__|~~|\*|_)(?=\S)([^\n]*?\S)\2(?![\p{L}\p{N}])/gu, "$1$3")
    .replace(/<[^>]*>/g, "")
    .replace(/([^.!?:;,\s])\s*\n/g, "$1. ")
    .replace(/\s+/g, " ")
    .trim();
}

/** Synthesizers cut long texts short, so they get a few sentences at a time. */
export function splitIntoUtterances(text: string, limit = 200): string[] {
  // Text that is empty or only end marks has no match and is passed on whole.
  const sentences = text.match(/[^.!?]+(?:[.!?]+["')\]]*|$)\s*/g) ?? [text];
  const pieces = sentences.flatMap((sentence) => cutAtSpaces(sentence, limit));
  const utterances: string[] = [];
  let current = "";
  for (const piece of pieces) {
    // Pieces of 150, 40 and 30 give one utterance of 190 and one of 30, as 220 would pass the
    // limit.
    if (current && current.length + piece.length > limit) {
      utterances.push(current.trim());
      current = "";
    }
    current += piece;
  }
  if (current.trim()) utterances.push(current.trim());
  return utterances;
}

function cutAtSpaces(sentence: string, limit: number): string[] {
  const pieces: string[] = [];
  let rest = sentence;
  while (rest.length > limit) {
    // With a limit of 10, "hello brave world" becomes "hello ", "brave " and "world". A space at
    // the very start doesn't count, and a word without spaces is cut at the limit.
    const space = rest.lastIndexOf(" ", limit - 1);
    const end = space > 0 ? space + 1 : limit;
    pieces.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  return [...pieces, rest];
}
