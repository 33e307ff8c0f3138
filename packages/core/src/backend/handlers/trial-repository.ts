import { execFileSync } from "node:child_process";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { WorkspaceError } from "../../workspaces/workspace-error.ts";
import { trialBackend } from "./trial-backend.ts";

/** For tests: a backend with one open folder, which everybody has, and git in it. */
export async function trialRepository(
  files: Readonly<Record<string, string | Buffer>> = {},
  facts: Partial<Workspace> = {},
) {
  const backend = await trialBackend();
  const folder = await trialWorkspace(files, facts);
  const open = async (_userId: string, id: string) => {
    if (id === folder.id) return folder;
    throw new WorkspaceError("This workspace no longer exists.");
  };
  Object.assign(backend.services.workspaces, { open });

  const git = (...args: string[]) => {
    const options = { cwd: folder.root, encoding: "utf8", stdio: "pipe" } as const;
    return execFileSync("git", args, options).trim();
  };
  git("init", "--quiet", "--initial-branch=main");
  git("config", "user.name", "Ada");
  git("config", "user.email", "ada@example.org");
  return { ...backend, folder, git, here: { workspaceId: folder.id } };
}
