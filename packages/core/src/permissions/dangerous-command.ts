/*
 * Finds the commands in a line that could do lasting harm and says why. Two checks read the raw
 * text, since they concern how commands are joined; the others go through the simple commands that
 * `splitCommand` found, and the first reason wins. Deletions depend on where they land: targets
 * are resolved against the folders the shell may be in, then compared with the roots and the
 * scratch folders. A path that can't be worked out counts as outside.
 */
import { pathOps } from "../fs/path-ops.ts";
import { gitSubcommand } from "./shell/git-subcommand.ts";
import { findActions, plainName, SHELLS } from "./shell/inner-scripts.ts";
import {
  holdsSubstitution,
  type ShellFolders,
  type ShellPlace,
  type ShellWord,
  shellPlaces,
} from "./shell/shell-folders.ts";
import { ASSIGNMENT } from "./shell/shell-lexer.ts";
import { type FoundCommand, type SplitCommand, splitCommand } from "./shell/split-command.ts";

export interface DangerContext extends ShellPlace {
  /** The folders in which the session may work. */
  readonly roots: readonly string[];
  /** Folders whose contents are disposable. */
  readonly scratch?: readonly string[];
}

/** Why a command line is dangerous, to be read after "This command". */
export function dangerousReason(
  command: string,
  context: DangerContext,
  split: SplitCommand = splitCommand(command),
): string | undefined {
  if (pipesDownloadIntoInterpreter(command)) return "pipes a download straight into a shell";
  if (FORK_BOMB.test(command)) return "is a fork bomb";
  for (const part of split.commands) {
    const reason = partReason(part, context);
    if (reason) return reason;
  }
  return undefined;
}

/** Why one simple command is dangerous. */
function partReason(command: FoundCommand, context: DangerContext): string | undefined {
  // Assignments may stand before the name: in `A=1 rm -r x` it is `rm`. A command of assignments
  // alone has no name and is harmless here.
  const nameAt = command.words.findIndex(({ text }) => !ASSIGNMENT.test(text));
  const name = command.words[nameAt]?.text;
  if (name === undefined) return undefined;
  const args = command.words.slice(nameAt + 1);
  const texts = args.map(({ text }) => text);
  const flags = new Flags(texts);
  switch (name) {
    case "sudo":
    case "doas":
      return "runs as root";
    case "find":
      return findReason(args, command.folders, context);
    case "rm":
      return rmReason(args, flags, command.folders, context);
    case "git":
      return gitReason(texts, flags);
    case "chmod": {
      // Only the capital letter: to `chmod`, `-r` takes the right to read away.
      const isRecursive = flags.short.includes("R") || flags.has("--recursive");
      const isOpen = texts.some((word) => /^0*777$/.test(word));
      return isRecursive && isOpen ? "makes files world-writable recursively" : undefined;
    }
    case "dd":
      return texts.some((word) => word.startsWith("of=/dev/"))
        ? "writes directly to a device"
        : undefined;
    case "shutdown":
    case "reboot":
    case "halt":
    case "poweroff":
      return "shuts down or restarts the machine";
    default:
      return /^mkfs(?:\.|$)/.test(name) ? "formats a filesystem" : undefined;
  }
}

const FORK_BOMB = /:\s*\(\s*\)\s*\{\s*:\s*\|\s*:\s*&\s*\}\s*;\s*:/;

const INTERPRETER =
  /^(?:sudo\s+(?:-\S+\s+)*)?(?:\S*\/)?(?:sh|bash|zsh|dash|fish|python3?|node|perl|ruby)\b/;

function pipesDownloadIntoInterpreter(command: string): boolean {
  // `||` leaves an empty piece between its two sides, so `curl x || sh y` isn't taken for a pipe.
  const pieces = command.split("|");
  return pieces.some((piece, index) => {
    // Drops the `&` of `|&` and a backslash that continues the line, besides blanks.
    const next = pieces[index + 1]?.replace(/^[\s&\\]+/, "");
    return next !== undefined && INTERPRETER.test(next) && /\b(?:curl|wget|fetch)\b/.test(piece);
  });
}

class Flags {
  /** The letters of all short flags. */
  readonly short: string;
  readonly #all: readonly string[];

  constructor(args: readonly string[]) {
    // `-rf -v` gives the letters `rfv`. Long flags stay out of them, or the `r` in `--force` would
    // count as recursive.
    this.#all = args.filter((word) => word.startsWith("-"));
    this.short = this.#all
      .filter((flag) => /^-[A-Za-z]+$/.test(flag))
      .join("")
      .replaceAll("-", "");
  }

  /** Programs take a long flag that is cut short, and some give it a value. */
  has(name: string, shortest = 3): boolean {
    // `--rec` stands for `--recursive`, and `--force-with-lease=main` is compared without its
    // value. The shortest length keeps a bare `--` from matching every name.
    return this.#all.some((flag) => {
      const [written = ""] = flag.split("=", 1);
      return written.length >= shortest && name.startsWith(written);
    });
  }
}

function gitReason(args: readonly string[], flags: Flags): string | undefined {
  const { subcommand } = gitSubcommand(args);
  if (subcommand === "push") {
    // With at least six characters, `--force` is covered as a beginning of `--force-with-lease`. A
    // `+` before a ref, as in `+main`, forces that ref alone.
    const forces =
      flags.short.includes("f") ||
      flags.has("--force-with-lease", 6) ||
      args.some((word) => word.startsWith("+"));
    return forces ? "force-pushes, rewriting remote history" : undefined;
  }
  if (subcommand === "reset" && flags.has("--hard", 4)) {
    return "discards uncommitted changes (git reset --hard)";
  }
  if (subcommand === "clean" && (flags.short.includes("f") || flags.has("--force"))) {
    return "deletes untracked files (git clean -f)";
  }
  return undefined;
}

function rmReason(
  args: readonly ShellWord[],
  flags: Flags,
  folders: ShellFolders,
  context: DangerContext,
): string | undefined {
  // `rm` takes `-r` and `-R` alike.
  if (!/r/i.test(flags.short) && !flags.has("--recursive")) return undefined;
  const outside = rmTargets(args).find((target) => !insideRoots(target, folders, context));
  return outside && `recursively deletes ${outside.text}, outside the workspace`;
}

/** After `--`, a name may begin with a dash. */
export function rmTargets(args: readonly ShellWord[]): readonly ShellWord[] {
  // In `rm -r -- -x`, the target is `-x`.
  const end = args.findIndex(({ text }) => text === "--");
  const options = end === -1 ? args : args.slice(0, end);
  const rest = end === -1 ? [] : args.slice(end + 1);
  return [...options.filter(({ text }) => !text.startsWith("-")), ...rest];
}

function findReason(
  args: readonly ShellWord[],
  folders: ShellFolders,
  context: DangerContext,
): string | undefined {
  // `find` deletes by its own action or through a command that it starts.
  const deletes = args.some(({ text }) => text === "-delete") || findActions(args).some(runsRm);
  if (!deletes) return undefined;
  const outside = startPoints(args).find((start) => !withinRoots(start, folders, context));
  return outside && `deletes files under ${outside.text}, outside the workspace`;
}

/** `rm` itself, a wrapper that is handed it, or a shell with a script such as `rm "$1"`. */
function runsRm(action: readonly ShellWord[]): boolean {
  const [name = "", ...args] = action.map(({ text }) => plainName(text));
  // Looks for `rm` as a word of its own in the script: `rm "$1"` counts, `farm` and `rm-old`
  // don't.
  const isScript =
    SHELLS.has(name) && action.some(({ text }) => /(?:^|[^\w.-])rm(?![\w.-])/.test(text));
  return isScript || name === "rm" || args.includes("rm");
}

function startPoints(args: readonly ShellWord[]): readonly ShellWord[] {
  // A few options stand before the start points.
  let from = 0;
  // `-D` takes a value, so in `find -L -D tree /x` the search goes on at `/x`.
  while (/^-(?:[HLPEXdsxf]+|O\d*|D)$/.test(args[from]?.text ?? "")) {
    from += args[from]?.text === "-D" ? 2 : 1;
  }
  // The start points end where the expression begins, with an option, a bracket or a negation.
  const length = args.slice(from).findIndex(({ text }) => /^(?:-.*|[(!])$/s.test(text));
  const starts = args.slice(from, length === -1 ? undefined : from + length);
  // Without a start point, `find` searches the current folder.
  return starts.length > 0 ? starts : [{ text: ".", expands: false }];
}

/** Whether `rm` stays below the roots. A root itself is the whole workspace, and counts as outside. */
function insideRoots(target: ShellWord, folders: ShellFolders, context: DangerContext): boolean {
  if (isWorkedOut(target) || mayStepUp(target.text)) return false;
  const ops = pathOps(context.flavor);
  const separators = ops.flavor === "win32" ? /[/\\]/ : /\//;
  // A pattern without a separator, such as `*.log`, reaches only entries of the current folder, so
  // it is enough that this folder is a root or lies in one.
  if (/[*?]/.test(target.text) && !separators.test(target.text)) {
    // Scratch folders are left out, because `staysIn` grants them to no pattern either.
    return withinRoots({ text: ".", expands: false }, folders, { ...context, scratch: [] });
  }
  // Strictly below: with the root `/w`, `rm -r /w` is outside, while `find /w -delete` passes
  // `withinRoots`.
  const isBelow = (place: string) => context.roots.some((root) => ops.below(place, root));
  return staysIn(isBelow, target, folders, context);
}

/** Whether `find` starts in a root or below one. */
export function withinRoots(
  target: ShellWord,
  folders: ShellFolders,
  context: DangerContext,
): boolean {
  if (isWorkedOut(target)) return false;
  const ops = pathOps(context.flavor);
  const isWithin = (place: string) => context.roots.some((root) => ops.within(place, root));
  return staysIn(isWithin, target, folders, context);
}

function staysIn(
  isInside: (place: string) => boolean,
  { text }: ShellWord,
  folders: ShellFolders,
  context: DangerContext,
): boolean {
  // The shell may be in one of several folders, so every place has to pass; without any known
  // place the answer is no.
  const places = shellPlaces(text, folders, context);
  // What a pattern or a `~` stands for is less certain, so these have to lie in a root.
  const mayBeScratch = !/^~|[*?[]/.test(text);
  return !!places?.every((place) => isInside(place) || (mayBeScratch && inScratch(place, context)));
}

/** The shell makes the path: from a variable, a substitution or another person's home. */
const isWorkedOut = ({ text, expands }: ShellWord) =>
  expands || holdsSubstitution(text) || /^~[^/\\]/.test(text);

/** To some shells, `.*` stands for `..` too. */
const mayStepUp = (path: string) => /(?:^|[/\\])\.\.?[*?[][^/\\]*[/\\]/.test(path);

/** Whether a place lies in a disposable folder. A workspace there is still a workspace. */
export function inScratch(place: string, { scratch = [], roots, flavor }: DangerContext): boolean {
  const ops = pathOps(flavor);
  // Looks both ways: with the root `/tmp/a/w` and `/tmp` as scratch, `/tmp/a` holds the workspace
  // and isn't disposable, but `/tmp/b` is.
  const touchesRoot = roots.some((root) => ops.within(place, root) || ops.within(root, place));
  return !touchesRoot && scratch.some((folder) => ops.below(place, folder));
}
