import type { Workspace } from "../workspace.ts";
import { gitLine } from "./ask-git.ts";

export interface DefaultBranch {
  readonly name: string;
  /** As git knows it in this repository, such as `origin/main`. */
  readonly ref: string;
}

/** The branch that others leave and return to: the remote's, or else one with a usual name. */
export async function defaultBranch(workspace: Workspace): Promise<DefaultBranch | null> {
  const remote = ["symbolic-ref", "--quiet", "--short", "refs/remotes/origin/HEAD"];
  const ref = await gitLine(workspace, remote);
  if (ref !== null) return { name: ref.replace(/^origin\//, ""), ref };
  for (const name of ["main", "master", "trunk"]) {
    const local = ["rev-parse", "--verify", "--quiet", `refs/heads/${name}`];
    if ((await gitLine(workspace, local)) !== null) return { name, ref: name };
  }
  return null;
}
