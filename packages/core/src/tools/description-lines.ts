/** A tool's description: a line for each text; what doesn't apply is left out. */
export const descriptionLines = (...lines: readonly (string | false)[]): string =>
  lines.filter((line) => line !== false).join("\n");
