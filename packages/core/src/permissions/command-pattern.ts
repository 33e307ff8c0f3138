/** A command specifier such as `npm test *`, cut up once for all the commands it is tried against. */
export interface CommandPattern {
  /** The command that matches as it stands; for `npm test *`, that is `npm test`. */
  readonly exact?: string;
  /** What stands between the stars; undefined without any. */
  readonly pieces?: readonly string[];
}

export function commandPattern(specifier: string): CommandPattern {
  // The older form of the same.
  const written = specifier.endsWith(":*") ? `${specifier.slice(0, -2)} *` : specifier;
  if (!written.includes("*")) return { exact: written };
  const pieces = written.split("*");
  return written.endsWith(" *") ? { exact: written.slice(0, -2), pieces } : { pieces };
}

/** Whether a pattern covers a whole command. A `*` stands for anything, line breaks included. */
export function bashMatches({ exact, pieces }: CommandPattern, command: string): boolean {
  if (command === exact) return true;
  const start = pieces?.[0] ?? "";
  if (!pieces || !command.startsWith(start)) return false;

  const end = pieces.at(-1) ?? "";
  let at = start.length;
  for (let index = 1; index < pieces.length - 1; index++) {
    const piece = pieces[index] ?? "";
    const found = command.indexOf(piece, at);
    if (found === -1) return false;
    at = found + piece.length;
  }
  return command.length - end.length >= at && command.endsWith(end);
}
