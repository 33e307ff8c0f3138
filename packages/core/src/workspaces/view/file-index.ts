/*
 * Searches file names in a list that the runner makes once and that is then shared for ten
 * seconds. A search fetches the list, ranks each path by where the query occurs, and sorts the
 * matches before cutting them to the limit.
 */
import type { Workspace } from "../workspace.ts";
import { relativePath } from "./relative-path.ts";

const MAX_INDEXED_FILES = 20_000;
const INDEX_TTL_MS = 10_000;

interface Index {
  readonly startedAt: number;
  readonly paths: Promise<string[]>;
}

const paths = new Intl.Collator();

/** Finds files by name. A folder's list serves every keystroke of some seconds. */
export class FileIndex {
  /**
   * Held weakly, so a list goes when its workspace does.
   */
  readonly #indexes = new WeakMap<Workspace, Index>();
  readonly #now: () => number;

  constructor(now = Date.now) {
    this.#now = now;
  }

  /** The paths that fit best come first: those whose file name begins with the query. */
  async findFiles(workspace: Workspace, query: string, limit = 50): Promise<string[]> {
    const wanted = query.toLowerCase();
    const found: { readonly path: string; readonly rank: number }[] = [];
    for (const path of await this.#paths(workspace)) {
      const rank = rankOf(path.toLowerCase(), wanted);
      if (rank !== null) found.push({ path, rank });
    }
    return found
      .sort(
        (a, b) => a.rank - b.rank || a.path.length - b.path.length || paths.compare(a.path, b.path),
      )
      .slice(0, limit)
      .map(({ path }) => path);
  }

  #paths(workspace: Workspace): Promise<string[]> {
    const known = this.#indexes.get(workspace);
    // Age counts from the start of the listing, so searches made while it still runs wait for the
    // same promise.
    if (known && this.#now() - known.startedAt <= INDEX_TTL_MS) return known.paths;
    const index = { startedAt: this.#now(), paths: listFiles(workspace) };
    this.#indexes.set(workspace, index);
    index.paths.catch(() => {
      // A failed list is forgotten, so the next search asks again. The check spares a newer list
      // that has taken its place meanwhile.
      if (this.#indexes.get(workspace) === index) this.#indexes.delete(workspace);
    });
    return index.paths;
  }
}

async function listFiles(workspace: Workspace): Promise<string[]> {
  const { files } = await workspace.runner.call("fs.glob", {
    pattern: "**/*",
    limit: MAX_INDEXED_FILES,
  });
  return files.map((path) => relativePath(workspace, path));
}

/**
 * For "git", "view/git-diff.ts" ranks 0, "view/ask-git.ts" 1 and "git/run.ts" 2. An empty query
 * gives every path 0, which leaves the shortest paths first.
 */
function rankOf(path: string, query: string): number | null {
  const name = path.slice(path.lastIndexOf("/") + 1);
  if (name.startsWith(query)) return 0;
  if (name.includes(query)) return 1;
  return path.includes(query) ? 2 : null;
}
