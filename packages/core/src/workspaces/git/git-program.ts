import type { Workspace } from "../workspace.ts";

/** By each of these a repository's own configuration names programs that git would run. */
const OWN_PROGRAMS = [
  "core.fsmonitor=false",
  "core.hooksPath=/dev/null",
  "log.showSignature=false",
];

/** The options for git in this folder: it may run programs of the folder's choice only once that is trusted. */
export function gitOptions({ trusted }: Pick<Workspace, "trusted">): string[] {
  return trusted ? [] : OWN_PROGRAMS.flatMap((setting) => ["-c", setting]);
}

const CONFIG_TIMEOUT_MS = 5_000;

/**
 * The environment in which git reads a folder that isn't trusted. To see whether files changed, git
 * runs the filters that the repository's own configuration names; those of the machine stay.
 */
export async function withoutFilters({
  trusted,
  runner,
  root,
}: Workspace): Promise<Record<string, string>> {
  if (trusted) return {};
  const filters = ["--show-scope", "--name-only", "--null", "--get-regexp", "^filter\\."];
  const { stdout } = await runner.call("proc.exec", {
    argv: ["git", "config", ...filters],
    cwd: root,
    timeoutMs: CONFIG_TIMEOUT_MS,
  });
  const own = Array.from(
    stdout.matchAll(/(?:local|worktree)\0([^\0]+)\0/g),
    ([, name = ""]) => name,
  );
  const settings = own.flatMap((name, index) => [
    [`GIT_CONFIG_KEY_${index}`, name],
    [`GIT_CONFIG_VALUE_${index}`, ""],
  ]);
  return { GIT_CONFIG_COUNT: String(own.length), ...Object.fromEntries(settings) };
}

/** Submodules have configurations of their own, by which git would look for changes in them. */
export const submoduleOptions = ({ trusted }: Pick<Workspace, "trusted">): string[] =>
  trusted ? [] : ["--ignore-submodules=dirty"];

/** Names one file to git. "[id].ts" must not stand for others, as a pattern would. */
export function filePathspec(path: string): string {
  return /^:|[*?[\\]/.test(path) ? `:(literal)${path}` : path;
}
