/** A block of the transcript that is a single line stands closer to other lines. */
export const lineBlockAttrs = { "data-first": "line", "data-last": "line" } as const;

/** Gaps between the transcript's blocks, by what ends one and begins the next. */
export const transcriptSpacingClass = [
  "[&>*+*]:mt-4",
  "[&>[data-last=line]+[data-first=line]]:mt-1",
  "[&>[data-last=actions]+*]:mt-2",
  "[&>[data-last=actions]+[data-first=line]]:mt-1",
].join(" ");

/** Gaps between the parts of one turn; a part that draws nothing takes no room. */
export const assistantPartsSpacingClass =
  "[&>*:empty]:hidden [&>*+*]:mt-4 [&>[data-line]+[data-line]]:mt-1";
