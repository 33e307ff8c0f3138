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

/** Names one file to git. "[id].ts" must not stand for others, as a pattern would. */
export function filePathspec(path: string): string {
  return /^:|[*?[\\]/.test(path) ? `:(literal)${path}` : path;
}
