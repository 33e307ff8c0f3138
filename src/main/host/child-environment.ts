/*
 * Builds the environment for the child process: the shell's own variables first, then the app's,
 * which win where a name occurs twice.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { localDataDir } from "../../backend/data-dir.ts";
import type { AppPaths } from "../../runtime/app-paths.ts";
import type { UserData } from "../user-data/user-data.ts";

/** The shell's own environment, with what the child needs to know of this computer. */
export function childEnvironment(
  env: NodeJS.ProcessEnv,
  path: string | null,
  paths: AppPaths,
  userData: UserData,
): NodeJS.ProcessEnv {
  const runners = runnerFolder(paths);
  // A null path or runner folder adds no key, so a value inherited from env stays in force.
  return {
    ...env,
    ...(path && { PATH: path }),
    ...(runners && { VELMORA_RUNNER_DIR: runners }),
    VELMORA_TRUSTED_FOLDERS: userData.trustedFoldersFile,
    VELMORA_LENDING_FILE: userData.lendingFile,
    VELMORA_SCRATCH_DIR: join(localDataDir(env), "scratch-workspaces"),
    VELMORA_SSH_DIR: userData.sshFolder,
  };
}

function runnerFolder({ resources, isPackaged }: AppPaths): string | null {
  // Null when the folder isn't there, as before the runner has been built.
  const folder = join(resources, isPackaged ? "runner" : "packages/runner/dist");
  return existsSync(folder) ? folder : null;
}
