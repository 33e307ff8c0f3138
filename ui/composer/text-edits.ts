/** A text with the place of its caret. */
export interface EditedText {
  readonly text: string;
  readonly caret: number;
}

const atEnd = (text: string): EditedText => ({ text, caret: text.length });

export const withText = atEnd;

/** On a line of its own after what stands there. */
export const withAppended = (current: string, text: string) =>
  atEnd(current.trim() ? `${current.trimEnd()}\n${text}` : text);

export const withMention = (current: string, path: string) =>
  atEnd(`${current.trim() ? `${current.trimEnd()} ` : current}@${path} `);
