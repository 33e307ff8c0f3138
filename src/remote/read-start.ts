import { existsSync } from "node:fs";
import { join } from "node:path";
import { hostRunnerBinary } from "@velmora/core/workspaces/runner-client";
import { DeviceInfo } from "@velmora/protocol/device-link";
import { z } from "zod";

const Environment = z.object({
  VELMORA_RUNNER_DIR: z.string().optional(),
  VELMORA_TRUSTED_FOLDERS: z.string().min(1),
  VELMORA_LENDING_FILE: z.string().min(1),
  VELMORA_SCRATCH_DIR: z.string().min(1),
  VELMORA_SSH: z.string().optional(),
  VELMORA_SSH_DIR: z.string().min(1),
});

/** What the shell starts this process with. Fails when any of it is missing. */
export function readStart(
  [serverUrl = "", device = ""]: readonly string[],
  environment: NodeJS.ProcessEnv,
) {
  if (!URL.canParse(serverUrl)) throw new Error("The server's URL is missing.");
  const env = Environment.parse(environment);
  const builds = env.VELMORA_RUNNER_DIR || null;
  const runner = builds && hostRunnerBinary(builds);
  return {
    serverUrl,
    device: DeviceInfo.parse(JSON.parse(device)),
    trustedFoldersFile: env.VELMORA_TRUSTED_FOLDERS,
    lendingFile: env.VELMORA_LENDING_FILE,
    scratchDir: env.VELMORA_SCRATCH_DIR,
    ssh: env.VELMORA_SSH || "ssh",
    sshDir: env.VELMORA_SSH_DIR,
    /** For this computer; null when there is no build for it. */
    runner: runner && existsSync(runner) ? runner : null,
    /** For SSH hosts, which need to be told the builds' checksums. */
    runnerDir: builds && existsSync(join(builds, "checksums.json")) ? builds : null,
  };
}
