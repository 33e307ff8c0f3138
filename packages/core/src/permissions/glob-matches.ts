/**
 * Whether a path matches a glob: `*` and `?` stay within a folder, a `**` followed by a slash
 * stands for any number of folders, and `**` for anything. It takes the pattern's length times the
 * path's, whatever the two hold; a regular expression could take ages for a few stars.
 */
export function globMatches(glob: string, path: string): boolean {
  const [start = "", ...tokens] = glob.split(/(\*\*\/|\*\*|\*|\?)/);
  if (!path.startsWith(start)) return false;

  /** The places in the path up to which the tokens read so far may reach. */
  let reached = new Uint8Array(path.length + 1);
  reached[start.length] = 1;
  for (const token of tokens) reached = advance(token, path, reached);
  return reached[path.length] === 1;
}

function advance(token: string, path: string, from: Uint8Array<ArrayBuffer>) {
  if (token === "") return from;
  const reached = new Uint8Array(path.length + 1);
  let isOpen = false;
  for (let at = 0; at <= path.length; at++) {
    const before = path[at - 1];
    switch (token) {
      case "**/":
        if (from[at] || (isOpen && before === "/")) reached[at] = 1;
        isOpen ||= from[at] === 1;
        break;
      case "**":
      case "*":
        if (before === "/" && token === "*") isOpen = false;
        isOpen ||= from[at] === 1;
        if (isOpen) reached[at] = 1;
        break;
      case "?":
        if (from[at - 1] && before !== "/") reached[at] = 1;
        break;
      default:
        if (from[at] && path.startsWith(token, at)) reached[at + token.length] = 1;
    }
  }
  return reached;
}
