export interface PathSegment {
  readonly label: string;
  readonly path: string;
  readonly isHome: boolean;
}

export const childPath = (path: string, name: string) =>
  path.endsWith("/") ? `${path}${name}` : `${path}/${name}`;

/** The way to a folder: from the home folder where it leads through it, else from the root. */
export function pathTrail(path: string, home: string): PathSegment[] {
  const isInHome = home !== "/" && (path === home || path.startsWith(`${home}/`));
  const start = isInHome ? home : "/";
  const trail: PathSegment[] = [
    {
      label: isInHome ? (home.split("/").at(-1) ?? home) : "/",
      path: start,
      isHome: start === home,
    },
  ];
  let reached = start;
  for (const name of path.slice(start.length).split("/").filter(Boolean)) {
    reached = childPath(reached, name);
    trail.push({ label: name, path: reached, isHome: false });
  }
  return trail;
}
