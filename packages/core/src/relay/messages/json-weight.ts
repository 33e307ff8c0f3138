/** Lists and objects take more time than what is in them. */
const NESTED = 6;

const QUOTE = 0x22;
const BACKSLASH = 0x5c;
const COMMA = 0x2c;
const OPENING = new Set([0x5b, 0x7b]);

/**
 * Whether JSON holds few enough values, whatever the length of its texts. To be asked before it is
 * parsed: 64 MiB can hold 30 million.
 */
export function weighsAtMost(most: number, json: Uint8Array): boolean {
  let weight = 0;
  for (let at = 0; at < json.length && weight <= most; at++) {
    const byte = json[at] ?? 0;
    if (byte === QUOTE) at = endOfText(json, at);
    else if (byte === COMMA) weight++;
    else if (OPENING.has(byte)) weight += NESTED;
  }
  return weight <= most;
}

function endOfText(json: Uint8Array, start: number): number {
  let at = json.indexOf(QUOTE, start + 1);
  while (at !== -1 && isEscaped(json, at)) at = json.indexOf(QUOTE, at + 1);
  return at === -1 ? json.length : at;
}

function isEscaped(json: Uint8Array, at: number): boolean {
  let start = at;
  while (json[start - 1] === BACKSLASH) start--;
  return (at - start) % 2 === 1;
}
