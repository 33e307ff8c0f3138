/** Where dictated words go: in place of what was selected when the dictation began. */
export interface DictationAnchor {
  readonly original: string;
  readonly before: string;
  readonly after: string;
  readonly caret: number;
}

export function anchorAt(original: string, start: number, end: number): DictationAnchor {
  return { original, before: original.slice(0, start), after: original.slice(end), caret: start };
}

/** The text around the words, with a space wherever one is needed. */
export function splitDictation({ before, after }: DictationAnchor, words: string) {
  const heard = words.trim();
  if (!heard) return { before, words: heard, after };
  return {
    before: before && !/\s$/.test(before) ? `${before} ` : before,
    words: heard,
    after: after && !/^\s/.test(after) ? ` ${after}` : after,
  };
}

export function applyDictation(anchor: DictationAnchor, words: string) {
  const { before, words: heard, after } = splitDictation(anchor, words);
  if (!heard) return { text: anchor.original, caret: anchor.caret };
  return { text: before + heard + after, caret: before.length + heard.length };
}
