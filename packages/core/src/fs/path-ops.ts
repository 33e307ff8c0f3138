import path from "node:path";

export type PathFlavor = "win32" | "posix";

/** `below` and `within` compare places, not letters: `/home/me2` is outside of `/home/me`. */
export interface PathOps {
  readonly flavor: PathFlavor;
  isAbsolute(path: string): boolean;
  absolute(path: string, base: string): string;
  /** The form in which two paths compare equal when they name the same place. */
  key(path: string): string;
  /** Whether the path is the root or lies below it. */
  within(path: string, root: string): boolean;
  below(path: string, root: string): boolean;
  /** The way from the root down to the path, joined with `/` and in the path's own letter case. */
  relative(path: string, root: string): string | undefined;
}

/**
 * Path operations by the rules of one platform, whichever the backend itself runs on: a folder on a
 * Windows computer is judged by Windows rules on a Linux server too.
 */
export function pathOps(flavor: PathFlavor = flavorOfSep(path.sep)): PathOps {
  return ops[flavor];
}

/** Workspaces name their separator. */
export function flavorOfSep(separator: string): PathFlavor {
  return separator === "\\" ? "win32" : "posix";
}

/** Writes a path as the backend's platform does, for paths that git answers with forward slashes. */
export function nativePath(given: string, flavor: PathFlavor = pathOps().flavor): string {
  return flavor === "win32" ? path.win32.normalize(given) : given;
}

/** In small letters and without its dot; empty for a file without one. */
export function extensionOf(given: string): string {
  return /\.([^./\\]*)$/.exec(given)?.[1]?.toLowerCase() ?? "";
}

const ops = { win32: makeOps("win32"), posix: makeOps("posix") };

function makeOps(flavor: PathFlavor): PathOps {
  const platform = path[flavor];

  // `resolve` of the platform would bring in the backend's own working folder and drive.
  const resolved = (absolute: string) => {
    const normal = platform.normalize(absolute);
    const isRoot = platform.parse(normal).root === normal;
    return normal.endsWith(platform.sep) && !isRoot ? normal.slice(0, -1) : normal;
  };

  const withSlashes = (given: string) => {
    const normal = platform.isAbsolute(given) ? resolved(given) : platform.normalize(given);
    return flavor === "win32" ? normal.replaceAll("\\", "/") : normal;
  };

  const key = (given: string) => {
    const slashed = withSlashes(given);
    const isRoot = slashed.length === 1 || /^[a-z]:\/$/i.test(slashed);
    const trimmed = slashed.endsWith("/") && !isRoot ? slashed.slice(0, -1) : slashed;
    return flavor === "win32" ? trimmed.toLowerCase() : trimmed;
  };

  const below = (given: string, root: string) => {
    const rootKey = key(root);
    const prefix = rootKey.endsWith("/") ? rootKey : `${rootKey}/`;
    const givenKey = key(given);
    if (givenKey === rootKey || !givenKey.startsWith(prefix)) return false;
    // `../../x` begins with `../` and yet lies above it.
    return !/^\.\.(\/|$)/.test(givenKey.slice(prefix.length));
  };

  return {
    flavor,
    isAbsolute: platform.isAbsolute,
    absolute: (given, base) =>
      resolved(platform.isAbsolute(given) ? given : platform.join(base, given)),
    key,
    within: (given, root) => key(given) === key(root) || below(given, root),
    below,
    relative(given, root) {
      if (!below(given, root)) return undefined;
      return segments(withSlashes(given))
        .slice(segments(key(root)).length)
        .join("/");
    },
  };
}

function segments(slashed: string): string[] {
  return slashed.split("/").filter((segment) => segment !== "");
}
