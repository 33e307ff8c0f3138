import { existsSync, lstatSync, readFileSync } from "node:fs";
import { dirname, join, relative, sep } from "node:path";
import ignore, { type Ignore } from "ignore";

interface RuleFile {
  /** The folder that the rules are relative to. */
  readonly folder: string;
  readonly rules: Ignore;
}

/** What git would leave out in one folder: the rules of its `.gitignore` and of those above it. */
export class IgnoreRules {
  /** Those of the folders above one; outside a repository only from `root` on. */
  static above(folder: string, root: string): IgnoreRules {
    const isBelow = !relative(root, folder).startsWith("..");
    const top = repositoryAround(folder) ?? (isBelow ? root : folder);
    const above: string[] = [];
    for (let next = folder; next !== top; ) {
      next = dirname(next);
      above.unshift(next);
    }
    return above.reduce((rules, path) => rules.inside(path), new IgnoreRules([]));
  }

  /** The nearest folder's rules come last and win. */
  readonly #files: readonly RuleFile[];

  private constructor(files: readonly RuleFile[]) {
    this.#files = files;
  }

  ignores(path: string, isFolder: boolean): boolean {
    for (let index = this.#files.length - 1; index >= 0; index--) {
      const verdict = test(this.#files[index], path, isFolder);
      if (verdict) return verdict === "ignored";
    }
    return false;
  }

  /**
   * The rules inside a folder. Whoever looks there although a file's rules leave the whole folder
   * out wants to see what is in it, so that file no longer counts.
   */
  inside(folder: string, holds = (name: string) => existsSync(join(folder, name))): IgnoreRules {
    const files = this.#files.filter((file) => test(file, folder, true) !== "ignored");
    // The folder's own file wins over the repository's private one, so it comes last.
    const texts = [
      holds(".git") ? readRules(join(folder, ".git", "info", "exclude")) : "",
      holds(".gitignore") ? readRules(join(folder, ".gitignore")) : "",
    ];
    if (texts.some((text) => text !== "")) {
      const options = { ignorecase: process.platform !== "linux" };
      files.push({ folder, rules: ignore(options).add(texts.join("\n")) });
    }
    return new IgnoreRules(files);
  }
}

function test(
  file: RuleFile | undefined,
  path: string,
  isFolder: boolean,
): "ignored" | "unignored" | null {
  if (!file) return null;
  // Cheaper than `relative`, since the path always lies below: this runs for every file.
  const start = file.folder.endsWith(sep) ? file.folder.length : file.folder.length + 1;
  const below = path.slice(start).replaceAll(sep, "/");
  const { ignored, unignored } = file.rules.test(isFolder ? `${below}/` : below);
  if (ignored) return "ignored";
  return unignored ? "unignored" : null;
}

/** Like git, without following a link: one to `/dev/zero` would never end, nor would a named pipe. */
function readRules(path: string): string {
  try {
    return lstatSync(path).isFile() ? readFileSync(path, "utf8") : "";
  } catch {
    return "";
  }
}

function repositoryAround(folder: string): string | null {
  if (existsSync(join(folder, ".git"))) return folder;
  const above = dirname(folder);
  return above === folder ? null : repositoryAround(above);
}
