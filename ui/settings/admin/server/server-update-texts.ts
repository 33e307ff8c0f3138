import type { ServerUpdateJob, ServerUpdateStatus } from "@velmora/protocol/server-updates";
import { compareVersions } from "@velmora/protocol/versions";
import { pluralCount } from "../../../client/plural-count.ts";
import { formatRelativeTime, formatTime } from "../../../client/time-format.ts";

/** The newest version, if it is newer than the one that runs. */
export function newerVersion({ latest, version }: ServerUpdateStatus): string | undefined {
  return latest && compareVersions(latest.version, version) > 0 ? latest.version : undefined;
}

export function versionText(status: ServerUpdateStatus): string {
  const { version, latest, latestError, channel } = status;
  const newer = newerVersion(status);
  // Betas are told by their hyphen, as in 2.0.0-beta.3.
  if (newer) return `Velmora ${newer} is available${newer.includes("-") ? " (a beta)" : ""}.`;
  if (!latest) return latestError ?? "Checking for a newer version…";
  const newest = channel === "beta" ? "the newest version, betas included" : "the newest release";
  const what =
    compareVersions(version, latest.version) > 0
      ? `newer than ${newest}, ${latest.version}`
      : `${latest.version} is ${newest}`;
  return `Up to date: ${what}. Checked ${formatRelativeTime(latest.checkedAt)}.`;
}

/** What automatic updating does now, or why it doesn't get on; null while it has nothing to do. */
export function autoUpdateNote({ auto, latest }: ServerUpdateStatus): string | null {
  if (!auto?.enabled) return null;
  const version = auto.version ?? latest?.version;
  const it = version ? `Velmora ${version}` : "the new version";
  switch (auto.state) {
    case "idle":
      return null;
    case "downloading":
      return `Downloading ${it} in the background…`;
    case "waiting":
      return `${version ? it : "The new version"} is downloaded and installs as soon as nothing is running${runningNow(auto.waitingFor)}.`;
    case "installing":
      return `Installing ${it}. This page reconnects in a moment.`;
    case "failed": {
      const why = auto.error ?? "no reason given";
      const again = auto.retryAt === null ? "" : ` Trying again at ${formatTime(auto.retryAt)}.`;
      return `The automatic update to ${it} didn’t work: ${why}.${again}`;
    }
  }
}

function runningNow(counts: { turns: number; background: number } | null): string {
  const { turns = 0, background = 0 } = counts ?? {};
  const parts: string[] = [];
  if (turns > 0) parts.push(`${turns} ${turns === 1 ? "reply" : "replies"}`);
  if (background > 0) parts.push(pluralCount(background, "background task"));
  return parts.length > 0 ? ` (${parts.join(", ")})` : "";
}

/** How far an update is. `ahead` is the version that is fetched while people go on working. */
export function updateProgressText(
  { state, progress, message }: ServerUpdateJob,
  ahead?: string,
): string {
  if (state === "restarting") {
    return "Restarting the server. This page reconnects when it is back.";
  }
  if (progress?.unpacking) return "Unpacking the new version…";
  const lead = ahead ? `Downloading ${ahead} in the background…` : "Downloading the new version…";
  if (!progress) return message ? `${lead} ${message}` : lead;
  const { percent, done, total } = progress;
  return `${lead} ${percent}% · ${megabytesText(done)} of ${megabytesText(total)}`;
}

/** "5.3 MB", "120 MB", in the millions that download sizes are told in. */
export const megabytesText = (bytes: number) =>
  `${(bytes / 1_000_000).toFixed(bytes < 10_000_000 ? 1 : 0)} MB`;

export const lastUpdateFailure = ({ job }: ServerUpdateStatus) =>
  job?.state === "failed"
    ? `The last update failed: ${job.message ?? "no reason given"}`
    : undefined;
