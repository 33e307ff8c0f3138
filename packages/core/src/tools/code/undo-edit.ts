import type { EditPlace } from "@velmora/protocol/messages";
import { modelText } from "../model-text.ts";
import { type EditInput, lineEndsOf, lineHead, lineTail } from "./edit-match.ts";

/** A text as it was before a past edit, or undefined when the edit can't be found in it any more. */
export function unapplyEdit(
  content: string,
  edit: EditInput,
  place: EditPlace | undefined,
): string | undefined {
  const ends = lineEndsOf(content);
  const from = ends(modelText(edit.old_string));
  const to = ends(modelText(edit.new_string));
  const offsets = to === "" ? offsetsAfter(content, place?.prefix) : occurrences(content, to);
  const all = edit.replace_all && place && place.matches > 1 && offsets.length === place.matches;
  if (all && to !== "") return content.replaceAll(to, () => from);

  const spots = spotsOf(content, offsets, to.length, place);
  const fitting = spots.filter(({ fits }) => fits);
  // Text around the edit may have changed since, but what it deleted can only be told by that text.
  const spot = closest(fitting.length > 0 || to === "" ? fitting : spots, place?.line);
  if (!spot) return undefined;
  return content.slice(0, spot.at) + from + content.slice(spot.at + to.length);
}

function occurrences(content: string, text: string): number[] {
  const offsets: number[] = [];
  for (let at = content.indexOf(text); at !== -1; at = content.indexOf(text, at + text.length)) {
    offsets.push(at);
  }
  return offsets;
}

/** Where a line begins with this text, just behind it. */
function offsetsAfter(content: string, lineStart: string | undefined): number[] {
  if (lineStart === undefined) return [];
  const offsets: number[] = [];
  for (let start = 0, next = 0; next !== -1; start = next + 1) {
    if (content.startsWith(lineStart, start)) offsets.push(start + lineStart.length);
    next = content.indexOf("\n", start);
  }
  return offsets;
}

interface Spot {
  readonly at: number;
  readonly line: number;
  /** The line around it is the one that was recorded, or none was. */
  readonly fits: boolean;
}

function spotsOf(
  content: string,
  offsets: readonly number[],
  length: number,
  place: EditPlace | undefined,
): Spot[] {
  const first = new LineCursor(content);
  const last = new LineCursor(content);
  return offsets.map((at) => {
    first.moveTo(at);
    last.moveTo(at + length);
    const fits =
      place?.prefix === undefined ||
      (lineTail(content.slice(first.start, at)) === place.prefix &&
        lineHead(content.slice(at + length, last.end)) === place.suffix);
    return { at, line: first.line, fits };
  });
}

/** Finds the lines of rising positions while reading the text only once. */
class LineCursor {
  readonly #content: string;
  line = 1;
  start = 0;
  end: number;

  constructor(content: string) {
    this.#content = content;
    this.end = this.#lineEnd();
  }

  moveTo(position: number): void {
    while (this.end < position) {
      this.line += 1;
      this.start = this.end + 1;
      this.end = this.#lineEnd();
    }
  }

  #lineEnd(): number {
    const end = this.#content.indexOf("\n", this.start);
    return end === -1 ? this.#content.length : end;
  }
}

/** The first of those that are closest to the line; simply the first without a line. */
function closest(spots: readonly Spot[], line: number | undefined): Spot | undefined {
  if (line === undefined) return spots[0];
  const distance = (spot: Spot) => Math.abs(spot.line - line);
  let best = spots[0];
  for (const spot of spots) if (best && distance(spot) < distance(best)) best = spot;
  return best;
}
