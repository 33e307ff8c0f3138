import { SERVER_IMAGE } from "@velmora/protocol/build";
import { compareVersions } from "@velmora/protocol/versions";
import { releaseVersion } from "./release-version.ts";

/** What admins run on the server's host where no updater does it. */
export const MANUAL_UPDATE = "docker compose pull && docker compose up -d";
const UPDATE_UPDATER = "docker compose pull updater && docker compose up -d updater";

/** The first whose updater can install a version by its name. */
const FIRST_EXACT_RELEASE = "0.10.7";

/** The command that brings a server's updater up to what installing the version takes. */
export function updaterUpdateCommand(
  image: string | undefined,
  version: string | undefined,
): string {
  // Admins copy the command into a shell, so nothing but a version may get into it.
  const target = releaseVersion(version ?? "");
  const isEarlyBeta = target?.includes("-") && compareVersions(target, FIRST_EXACT_RELEASE) <= 0;
  if (!isEarlyBeta) return UPDATE_UPDATER;
  const updater = `${image ?? SERVER_IMAGE}-updater`;
  const named = `${updater}:v${target}`;
  return `docker pull ${named} && docker tag ${named} ${updater}:latest && docker compose up -d updater`;
}

export const tooOldForBetas = (command: string) =>
  `This server’s updater is too old to install betas, which have only their own version’s image. Update it once: on the server’s host, in the folder with compose.yaml, run ${command}`;
