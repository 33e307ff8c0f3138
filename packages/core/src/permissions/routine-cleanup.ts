import { pathOps } from "../fs/path-ops.ts";
import { type DangerContext, inScratch, rmTargets, withinRoots } from "./dangerous-command.ts";
import { protectedName } from "./protected-target.ts";
import { isLiteralPath, shellPlaces } from "./shell/shell-folders.ts";
import type { FoundCommand } from "./shell/split-command.ts";

/** Names of generated or disposable folders and files. */
const DISPOSABLE: ReadonlySet<string> = new Set([
  ...["node_modules", "dist", "build", "out", ".next", ".nuxt", ".svelte-kit", ".turbo"],
  ...[".cache", ".parcel-cache", ".vite", ".output", "target", "__pycache__", ".pytest_cache"],
  ...[".mypy_cache", ".ruff_cache", ".venv", "venv", "coverage", ".nyc_output", ".gradle"],
  ...["tmp", "temp", ".DS_Store", "test-results", "playwright-report"],
]);

const DISPOSABLE_FOLDED: ReadonlySet<string> = new Set(
  [...DISPOSABLE].map((name) => name.toLowerCase()),
);

/** Whether commands do nothing but delete generated or temporary files. */
export function routineCleanup(commands: readonly FoundCommand[], context: DangerContext): boolean {
  const deleting = commands.filter(({ words }) => words[0]?.text !== "cd");
  const isPlain = commands.every(({ redirections }) => redirections.length === 0);
  return isPlain && deleting.length > 0 && deleting.every((command) => cleansUp(command, context));
}

function cleansUp({ words, folders }: FoundCommand, context: DangerContext): boolean {
  const [name, ...args] = words;
  // Behind an assignment, such as one to PATH, it may be another `rm`.
  if (name?.text !== "rm") return false;
  const here = { text: ".", expands: false };
  if (!withinRoots(here, folders, { ...context, scratch: [] })) return false;
  const targets = rmTargets(args);
  return (
    targets.length > 0 &&
    targets.every(
      (target) =>
        isLiteralPath(target) &&
        !/[$`]/.test(target.text) &&
        shellPlaces(target.text, folders, context)?.every((place) => isDisposable(place, context)),
    )
  );
}

function isDisposable(place: string, context: DangerContext): boolean {
  const ops = pathOps(context.flavor);
  if (inScratch(place, context)) return true;
  const root = context.roots.find((each) => ops.below(place, each));
  const relative = root === undefined ? undefined : ops.relative(place, root);
  // `.git/refs/heads/build` is a branch.
  if (relative === undefined || protectedName(relative)) return false;
  const names = relative.split("/");
  return ops.flavor === "win32"
    ? names.some((name) => DISPOSABLE_FOLDED.has(name.toLowerCase()))
    : names.some((name) => DISPOSABLE.has(name));
}
