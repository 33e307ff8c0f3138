/** The value of a text field of an object whose JSON may still be incomplete; null while it isn't there. */
export function readTopLevelJsonString(json: string, key: string): string | null {
  let depth = 0;
  for (let at = 0; at < json.length; at++) {
    const character = json[at];
    if (character === "{" || character === "[") depth++;
    else if (character === "}" || character === "]") depth--;
    else if (character === '"') {
      const end = stringEnd(json, at + 1);
      if (end >= json.length) return null;
      const colon = skipBlanks(json, end + 1);
      const isField = depth === 1 && json[colon] === ":" && decode(json.slice(at + 1, end)) === key;
      if (isField) return valueAt(json, skipBlanks(json, colon + 1));
      at = end;
    }
  }
  return null;
}

function valueAt(json: string, start: number): string | null {
  if (json[start] !== '"') return null;
  const end = stringEnd(json, start + 1);
  const raw = json.slice(start + 1, end);
  // An escape that isn't written to its end yet says nothing.
  return decode(
    end < json.length ? raw : raw.replace(/(^|[^\\])((?:\\\\)*)\\(?:u[\da-f]{0,3})?$/i, "$1$2"),
  );
}

/** Where the string's closing quote stands, or the end of the text. */
function stringEnd(json: string, from: number): number {
  let at = from;
  while (at < json.length && json[at] !== '"') at += json[at] === "\\" ? 2 : 1;
  return Math.min(at, json.length);
}

function skipBlanks(json: string, from: number): number {
  let at = from;
  while (/\s/.test(json[at] ?? "")) at++;
  return at;
}

function decode(raw: string): string | null {
  try {
    return JSON.parse(`"${raw}"`);
  } catch {
    return null;
  }
}
