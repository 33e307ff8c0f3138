/*
 * Turns the plain answer of a file or text search into a short count. The tools' fixed phrases are
 * tried first; counting the lines of the first block is what remains when none fits.
 */
import {
  FILES_FOUND,
  MATCHING_LINES,
  NO_FILES_FOUND,
  NO_MATCHES_FOUND,
} from "@velmora/protocol/tool-texts";
import { countLabel } from "./count-words.ts";

/** How many lines stand before the first blank one, after which tools put their remarks. */
export function firstBlockLineCount(text: string): number {
  // "a.ts\nb.ts\n\nremark" leaves "a.ts\nb.ts" and gives 2. Dropping empty lines makes an empty
  // text count 0 instead of 1.
  const [block = ""] = text.split(/\n\n/, 1);
  return block.split("\n").filter((line) => line !== "").length;
}

export const globResultMeta = (text: string): string =>
  text.startsWith(NO_FILES_FOUND) ? "no files" : countLabel(firstBlockLineCount(text), "file");

export function grepResultMeta(text: string): string {
  if (text.startsWith(NO_FILES_FOUND) || text.startsWith(NO_MATCHES_FOUND)) return "no matches";
  const files = FILES_FOUND.exec(text);
  if (files) return countLabel(Number(files[1]), "file");
  const matches = MATCHING_LINES.exec(text);
  if (matches) {
    const [, lines, inFiles] = matches;
    return `${countLabel(Number(lines), "match", "matches")} in ${countLabel(Number(inFiles), "file")}`;
  }
  return countLabel(firstBlockLineCount(text), "line");
}
