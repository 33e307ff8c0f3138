/** A text as a regular expression that finds just it; browsers' own `RegExp.escape` is too new. */
export const literalPattern = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
