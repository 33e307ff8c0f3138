import { unescapeTags } from "@velmora/protocol/tags";

export interface NavigatorNote {
  readonly name: string;
  readonly text: string;
}

const notePattern = /<navigator name="([^"]*)">\n?([\s\S]*?)\n?<\/navigator>/g;

/** Takes out of a text what the navigator's model said about it. */
export function navigatorNotes(text: string): { notes: NavigatorNote[]; rest: string } {
  const notes = [...text.matchAll(notePattern)].map(([, name = "", note = ""]) => ({
    name: unescapeTags(name),
    text: unescapeTags(note).trim(),
  }));
  return { notes, rest: text.replace(notePattern, "").trim() };
}
