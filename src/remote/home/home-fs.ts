import { readdir, readFile, realpath, stat } from "node:fs/promises";
import { normalize, sep } from "node:path";
import type { ExtensionFs } from "@velmora/core/extensions/extension-source";
import { pathOps } from "@velmora/core/fs/path-ops";
import { homeAllowance, homeAllows } from "./home-allowance.ts";

const MAX_FILE_BYTES = 262_144;

const { within } = pathOps();

/** The home folder as a server may see it. */
export function homeFs(home: string): ExtensionFs {
  let secrets: Promise<string[]> | undefined;
  /** Where the path leads; null for what stays here. People link skills to folders elsewhere. */
  const reach = async (path: string, use: "list" | "read") => {
    if (!homeAllows(home, sep, path, use)) return null;
    secrets ??= secretPlaces(home);
    // Judged by its text, in which ".." after a link doesn't mean the folder above the link's target.
    const [place, hidden] = [await realpath(normalize(path)), await secrets];
    return hidden.some((secret) => within(place, secret)) ? null : place;
  };
  const list = async (folder: string) => {
    const place = await reach(folder, "list");
    return place === null ? [] : readdir(place);
  };
  const read = async (path: string) => {
    const file = await reach(path, "read");
    if (file === null) return null;
    const realHome = await realpath(home);
    if (within(file, realHome) && !homeAllows(realHome, sep, file, "read")) return null;
    const found = await stat(file);
    return found.isFile() && found.size <= MAX_FILE_BYTES ? readFile(file, "utf8") : null;
  };
  return {
    sep,
    list: (folder) => list(folder).catch(() => []),
    read: (path) => read(path).catch(() => null),
    realpath: async (path) =>
      homeAllows(home, sep, path, "list") ? realpath(normalize(path)) : path,
  };
}

/** Where the secrets lie: people also keep links to them. */
function secretPlaces(home: string): Promise<string[]> {
  const { never } = homeAllowance(home, sep);
  return Promise.all(never.map((path) => realpath(path).catch(() => path)));
}
