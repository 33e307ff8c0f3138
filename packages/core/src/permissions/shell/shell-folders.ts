import { type PathFlavor, pathOps } from "../../fs/path-ops.ts";
import type { TopLevelCommand } from "./simple-commands.ts";

/**
 * The folders in which a shell may stand when it runs a command, each told from the one in which
 * its line began; null when nobody can say.
 */
export type ShellFolders = readonly string[] | null;

export const WHERE_IT_BEGAN: ShellFolders = [""];

const MAX_FOLDERS = 8;
const MAX_FOLDER_LENGTH = 4096;

/** A word of a command, and whether the shell still has to work it out. */
export interface ShellWord {
  readonly text: string;
  readonly expands: boolean;
}

/** Where `cd` with these arguments leads. */
export function foldersAfterCd(args: readonly ShellWord[], from: ShellFolders): ShellFolders {
  const optionsEnd = args.findIndex(({ text }) => !/^-[LPe@]+$/.test(text));
  const rest = optionsEnd === -1 ? [] : args.slice(optionsEnd);
  const [target, ...more] = rest[0]?.text === "--" ? rest.slice(1) : rest;
  if (!target) return ["~"];
  if (more.length > 0 || target.text === "-" || !isLiteralPath(target)) return null;
  const { text } = target;
  if (/^(?:[/\\~]|[A-Za-z]:)/.test(text)) return [text];
  return atMost(from?.map((folder) => (folder === "" ? text : `${folder}/${text}`)) ?? null);
}

function either(one: ShellFolders, other: ShellFolders): ShellFolders {
  return one && other && atMost([...new Set([...one, ...other])]);
}

function atMost(folders: ShellFolders): ShellFolders {
  const isSmall = folders?.every((folder) => folder.length <= MAX_FOLDER_LENGTH);
  return isSmall && folders && folders.length <= MAX_FOLDERS ? folders : null;
}

/** Follows a shell through the commands of a line. A `cd` may fail, and one in a subshell ends there. */
export class FolderWalk {
  #here: ShellFolders;
  /** Where it stands if a `cd` of the `&&` chain failed. */
  #otherwise: ShellFolders = [];
  readonly #outside: { readonly here: ShellFolders; readonly otherwise: ShellFolders }[] = [];
  /** Braces and loops may turn out to be part of a pipeline, which is a subshell. */
  #isGrouped = false;

  constructor(begin: ShellFolders) {
    this.#here = begin;
  }

  enter({ text, after, opens }: TopLevelCommand): ShellFolders {
    if (after !== "success") this.#here = either(this.#here, this.#otherwise);
    this.#isGrouped ||= /^(?:[{!]|if|while|until|for|select|case|repeat|time)(?=\s|$)/.test(text);
    for (let count = 0; count < opens; count++) {
      this.#outside.push({ here: this.#here, otherwise: this.#otherwise });
    }
    return this.#here;
  }

  /** `moved` is where the command leads when it holds a `cd`. */
  leave(command: TopLevelCommand, next: TopLevelCommand | undefined, moved?: ShellFolders): void {
    if (moved !== undefined) {
      const isPlain = /^[(\s]*cd\s/.test(command.text) && !this.#isGrouped;
      // After `||` it may not have run, and what follows runs all the same.
      const isAlone = !command.piped && !next?.piped && command.after !== "failure";
      this.#otherwise = either(this.#otherwise, this.#here);
      this.#here = isPlain && isAlone ? moved : either(this.#here, moved);
    }
    for (let count = 0; count < command.closes; count++) {
      const outside = this.#outside.pop();
      this.#here = outside?.here ?? null;
      this.#otherwise = outside?.otherwise ?? null;
    }
  }

  /** Everywhere it may stand at the end. */
  get end(): ShellFolders {
    return either(this.#here, this.#otherwise);
  }
}

/** Whether a path is known before the command runs: without patterns, expansions and other homes. */
export function isLiteralPath({ text, expands }: ShellWord): boolean {
  return !expands && !holdsSubstitution(text) && !/[*?[]/.test(text) && !/^~[^/\\]/.test(text);
}

export const holdsSubstitution = (text: string): boolean => /\$[([]|`/.test(text);

/** What paths in commands are read against. */
export interface ShellPlace {
  /** Where the shell stands before the line; null when nobody knows. */
  readonly cwd: string | null;
  readonly home: string;
  readonly flavor?: PathFlavor;
}

/** The places that a path in a command may name; null when nobody can say. */
export function shellPlaces(
  path: string,
  folders: ShellFolders,
  { cwd, home, flavor }: ShellPlace,
): readonly string[] | null {
  const ops = pathOps(flavor);
  const given = expandHome(path, home, flavor);
  if (ops.isAbsolute(given)) return [ops.absolute(given, home)];
  const places = folders?.map((folder) => {
    const base = expandHome(folder, home, flavor);
    if (ops.isAbsolute(base)) return ops.absolute(given, ops.absolute(base, home));
    return cwd === null ? null : ops.absolute(given, ops.absolute(base, cwd));
  });
  return places?.every((place) => place !== null) ? places : null;
}

function expandHome(path: string, home: string, flavor?: PathFlavor): string {
  const isHome = path === "~" || path.startsWith("~/");
  const isWindowsHome = path.startsWith("~\\") && pathOps(flavor).flavor === "win32";
  return isHome || isWindowsHome ? home + path.slice(1) : path;
}
