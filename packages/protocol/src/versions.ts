/**
 * The order of two versions like 1.2.3-beta.4: negative when `a` comes first, 0 when neither does.
 * Build data after a "+" doesn't count.
 */
export function compareVersions(a: string, b: string): number {
  const first = parse(a);
  const second = parse(b);
  for (const place of [0, 1, 2]) {
    const difference = (first.core[place] ?? 0) - (second.core[place] ?? 0);
    if (difference !== 0) return difference;
  }
  return comparePreReleases(first.preRelease, second.preRelease);
}

function parse(version: string) {
  const [plain = ""] = version.replace(/^v/, "").split("+", 1);
  const dash = plain.indexOf("-");
  const core = dash < 0 ? plain : plain.slice(0, dash);
  return {
    core: core.split(".").map(Number),
    preRelease: dash < 0 ? [] : plain.slice(dash + 1).split("."),
  };
}

function comparePreReleases(a: readonly string[], b: readonly string[]): number {
  // A release comes after its pre-releases.
  if (a.length === 0 || b.length === 0) return b.length - a.length;
  for (const [place, mine] of a.entries()) {
    const other = b[place];
    if (other === undefined) return 1;
    if (mine !== other) return compareIdentifiers(mine, other);
  }
  return a.length - b.length;
}

function compareIdentifiers(a: string, b: string): number {
  const aIsNumber = /^\d+$/.test(a);
  const bIsNumber = /^\d+$/.test(b);
  if (aIsNumber && bIsNumber) return Number(a) - Number(b);
  if (aIsNumber !== bIsNumber) return aIsNumber ? -1 : 1;
  return a < b ? -1 : 1;
}

/** Whether a text is a version like 1.2.3 or 1.2.3-beta.1, and nothing more. */
export function isVersion(text: string): boolean {
  return /^\d+\.\d+\.\d+(-[\da-z-]+(\.[\da-z-]+)*)?$/i.test(text);
}
