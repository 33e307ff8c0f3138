import type { Workspace } from "../workspace.ts";

/** By each of these a repository's own configuration names programs that git would run. */
const OWN_PROGRAMS = [
  "core.fsmonitor=false",
  "core.hooksPath=/dev/null",
  "log.showSignature=false",
];

/**
 * Git takes any folder with files of the right names for a repository without a working tree, and
 * obeys the configuration in it: it may have come with the files of another repository, or have been
 * written by a model.
 */
const ONLY_NAMED_BARE_REPOSITORIES = "safe.bareRepository=explicit";

const settings = (...all: readonly string[]) => all.flatMap((setting) => ["-c", setting]);

/** The options for git in this folder: it may run programs of the folder's choice only once that is trusted. */
export function gitOptions({ trusted }: Pick<Workspace, "trusted">): string[] {
  return settings(ONLY_NAMED_BARE_REPOSITORIES, ...(trusted ? [] : OWN_PROGRAMS));
}

/**
 * The options for git when the app merely looks at a folder, which nobody asked for: it runs no
 * program then that shows, watches or follows the repository, whoever trusts it. Without optional
 * locks, a look never makes the agent's own git command fail.
 */
export const LOOKING: readonly string[] = [
  ...["--no-pager", "--no-optional-locks"],
  ...settings(ONLY_NAMED_BARE_REPOSITORIES, ...OWN_PROGRAMS),
];

const CONFIG_TIMEOUT_MS = 5_000;

/**
 * The environment in which git reads a folder that isn't trusted. To see whether files changed, git
 * runs the filters that the repository's own configuration names; those of the machine stay. For
 * what a partial clone lacks, it would turn to the repository's servers, by programs of its choice.
 */
export async function withoutOwnPrograms({
  trusted,
  runner,
  root,
}: Workspace): Promise<Record<string, string>> {
  if (trusted) return {};
  const filters = ["--show-scope", "--name-only", "--null", "--get-regexp", "^filter\\."];
  const { stdout } = await runner.call("proc.exec", {
    argv: ["git", ...LOOKING, "config", ...filters],
    cwd: root,
    timeoutMs: CONFIG_TIMEOUT_MS,
  });
  const own = Array.from(
    stdout.matchAll(/(?:local|worktree)\0([^\0]+)\0/g),
    ([, name = ""]) => name,
  );
  const emptied = own.flatMap((name, index) => [
    [`GIT_CONFIG_KEY_${index}`, name],
    [`GIT_CONFIG_VALUE_${index}`, ""],
  ]);
  return {
    GIT_CONFIG_COUNT: String(own.length),
    ...Object.fromEntries(emptied),
    GIT_ALLOW_PROTOCOL: "none",
  };
}

/** Submodules have configurations of their own, by which git would look for changes in them. */
export const submoduleOptions = ({ trusted }: Pick<Workspace, "trusted">): string[] =>
  trusted ? [] : ["--ignore-submodules=dirty"];

/** Names one file to git. "[id].ts" must not stand for others, as a pattern would. */
export function filePathspec(path: string): string {
  return /^:|[*?[\\]/.test(path) ? `:(literal)${path}` : path;
}
