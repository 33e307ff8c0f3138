/**
 * Puts a backslash before every dollar sign that is money or a shell's, not math, which stands between
 * two of them. Code, escaped signs and blocks between double signs are passed over.
 */
export function escapeLoneDollars(text: string): string {
  if (!text.includes("$")) return text;
  const literal: number[] = [];
  const candidates: number[] = [];
  let at = 0;
  while (at < text.length) {
    const sign = text[at];
    if (sign === "\\") at += 2;
    else if (sign === "`") at = codeEnd(text, at);
    else if (text.startsWith("$$", at)) at = afterNext("$$", text, at + 2);
    else {
      if (sign === "$") (isAlwaysLiteral(text, at) ? literal : candidates).push(at);
      at++;
    }
  }
  const escaped = new Set([...literal, ...unpaired(text, candidates)]);
  if (escaped.size === 0) return text;
  const places = [...escaped].sort((a, b) => a - b);
  const pieces = places.map((place, index) => text.slice(places[index - 1] ?? 0, place));
  return [...pieces, text.slice(places.at(-1))].join("\\");
}

/** An amount that words follow ("$5 and", "$20/month"), and a variable within a path. */
const literalSign =
  /\$(?:\d[\d.,]*(?:[kKmMbB]n?)?[),;:!?]*[\s/]+[A-Za-z]{2,}|[A-Z][A-Z0-9_]{2,}[/:"'])/y;

function isAlwaysLiteral(text: string, at: number): boolean {
  literalSign.lastIndex = at;
  return literalSign.test(text);
}

/** Behind the code that begins here, or behind its backticks alone when it never ends. */
function codeEnd(text: string, at: number): number {
  const runs = /`+/g;
  runs.lastIndex = at;
  const opening = runs.exec(text)?.[0] ?? "";
  for (let run = runs.exec(text); run; run = runs.exec(text))
    if (run[0].length === opening.length) return runs.lastIndex;
  return at + opening.length;
}

function afterNext(mark: string, text: string, from: number): number {
  const next = text.indexOf(mark, from);
  return next < 0 ? from : next + mark.length;
}

/** The signs that neither open nor close math. */
function unpaired(text: string, candidates: readonly number[]): number[] {
  // For each candidate the next one that can close, found once, so that long price lists stay cheap.
  const closers = new Array<number>(candidates.length + 1).fill(-1);
  for (let index = candidates.length - 1; index >= 0; index--)
    closers[index] = canClose(text, candidates[index] ?? 0) ? index : (closers[index + 1] ?? -1);

  const lone: number[] = [];
  for (let index = 0; index < candidates.length; index++) {
    const open = candidates[index] ?? 0;
    const closer = canOpen(text, open) ? (closers[index + 1] ?? -1) : -1;
    if (closer < 0) lone.push(open);
    else index = closer;
  }
  return lone;
}

const canOpen = (text: string, at: number) =>
  /\S/.test(text[at + 1] ?? "") && !/[\p{L}\p{N}]/u.test(text[at - 1] ?? "");
const canClose = (text: string, at: number) =>
  /\S/.test(text[at - 1] ?? "") && !/\d/.test(text[at + 1] ?? "");
