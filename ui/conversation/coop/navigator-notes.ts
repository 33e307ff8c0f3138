/*
 * Splits a message into the navigator's notes and the remaining text, undoing the escaping of each
 * note's name and body.
 */
import { unescapeAttr } from "@velmora/protocol/escape-attr";
import { MESSAGE_TAGS, unescapeTags } from "@velmora/protocol/tags";
import { NAVIGATOR_NOTES } from "@velmora/protocol/tool-texts";

export interface NavigatorNote {
  readonly name: string;
  readonly text: string;
}

/** Takes out of a text what the navigator's model said about it. */
export function navigatorNotes(text: string): { notes: NavigatorNote[]; rest: string } {
  // `matchAll` throws unless the pattern is global, and the same flag lets `replace` below remove
  // every note and not just the first.
  const notes = [...text.matchAll(NAVIGATOR_NOTES)].map(([, name = "", note = ""]) => ({
    name: unescapeAttr(name),
    text: unescapeTags(note, MESSAGE_TAGS).trim(),
  }));
  return { notes, rest: text.replace(NAVIGATOR_NOTES, "").trim() };
}
