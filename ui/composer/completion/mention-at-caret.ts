export interface Mention {
  /** Where its "@" stands. */
  readonly start: number;
  readonly query: string;
}

/** The mention that is being written right before the caret. */
export function mentionAtCaret(text: string, caret: number): Mention | null {
  const match = /(?:^|\s)@(\S*)$/.exec(text.slice(0, caret));
  const query = match?.[1];
  return query === undefined ? null : { start: caret - query.length - 1, query };
}

/** The command that is being written, when the text is nothing else. */
export const commandQuery = (text: string) => /^\/(\S*)$/.exec(text)?.[1] ?? null;
