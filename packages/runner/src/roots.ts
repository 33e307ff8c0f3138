import { lstat, readlink, realpath } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, parse, relative, resolve, sep } from "node:path";
import { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { ioError, isMissing } from "./errors.ts";

/** A path that a call may use. */
export interface Place {
  /** As the caller named it, which is how answers name what lies below it. */
  readonly asked: string;
  /** Where it really is: what is read and written, so that no link can lead elsewhere. */
  readonly real: string;
}

/** As many links as Linux follows in one path. */
const MAX_LINKS = 40;

/**
 * The folders (and single files) that a runner may reach. Permissions were judged by a path's text,
 * so this is the only guard against links that lead out.
 */
export class Roots {
  /** Where each root really is, under the name it was given and under its real one. */
  readonly #reachable = new Map<string, string>();
  /** The real folders that the runner is there for. */
  readonly #served = new Set<string>();
  /** Relative paths begin here. */
  readonly #base: string;

  constructor(base: string) {
    this.#base = base;
  }

  async serve(folder: string): Promise<void> {
    this.#served.add(await this.add(folder));
  }

  /** Answers where it really is. */
  async add(path: string): Promise<string> {
    const given = resolve(this.#base, path);
    const real = await realpath(given);
    this.#reachable.set(given, real).set(real, real);
    return real;
  }

  /** The absolute path, checked by its text only. */
  named(path: string): string {
    const absolute = resolve(this.#base, path);
    if (this.#rootOf(absolute).length === 0) throw outside(path);
    return absolute;
  }

  /** The path with every link resolved, also when the file doesn't exist yet. */
  async place(path: string): Promise<Place> {
    const asked = this.named(path);
    const real = await realTarget(asked);
    if (!this.#mayLead(asked, real)) throw outside(path);
    return { asked, real };
  }

  /** The path of a folder's entry itself, which may be a link. */
  async entry(path: string): Promise<string> {
    const asked = this.named(path);
    const entry = join(await realTarget(dirname(asked)), basename(asked));
    if (!this.#mayLead(asked, entry)) throw outside(path);
    return entry;
  }

  /**
   * Links lead no further than the root that holds them, or into a served folder. A file that was
   * added to be read under its own name could else be written through a link in the workspace.
   */
  #mayLead(asked: string, real: string): boolean {
    return [...this.#served, ...this.#rootOf(asked)].some((root) => isWithin(root, real));
  }

  /** The innermost root that has the path by its name: that name, and where it really is. */
  #rootOf(path: string): readonly string[] {
    let innermost: readonly string[] = [];
    for (const root of this.#reachable) {
      const [name] = root;
      if (name.length > (innermost[0]?.length ?? 0) && isWithin(name, path)) innermost = root;
    }
    return innermost;
  }
}

const outside = (path: string) =>
  new RpcError(RunnerErrorCode.PathOutsideWorkspace, `${path} is outside this workspace`);

function isWithin(root: string, path: string): boolean {
  const way = relative(root, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/**
 * Where a write to the path would end up. `realpath` can't tell for a file that doesn't exist yet,
 * and a link to such a file would be created at the link's target.
 */
export async function realTarget(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
  const { root } = parse(path);
  let current = root;
  let links = 0;
  // The names still to walk, the next one last. A link's own names are walked like the rest: only
  // so does ".." after a link mean the folder above the link's target.
  const names = path.slice(root.length).split(sep).reverse();
  for (let name = names.pop(); name !== undefined; name = names.pop()) {
    if (name === "" || name === ".") continue;
    if (name === "..") {
      current = dirname(current);
      continue;
    }
    const next = join(current, name);
    const target = await linkTarget(next);
    if (target === null) {
      current = next;
      continue;
    }
    if (++links > MAX_LINKS) throw ioError("ELOOP", `too many symbolic links, '${path}'`);
    if (isAbsolute(target)) current = parse(target).root;
    names.push(...target.slice(parse(target).root.length).split(sep).reverse());
  }
  return current;
}

async function linkTarget(path: string): Promise<string | null> {
  try {
    return (await lstat(path)).isSymbolicLink() ? await readlink(path) : null;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
