/*
 * Puts the state of updates into words, or into a progress display while a job runs. The cases are
 * tried in order and the first that fits wins: a running job, an install that must be updated by
 * hand, a note on automatic updates, a finished job, and last a newer version that could be
 * installed.
 */
import type { ServerUpdateStatus } from "@velmora/protocol/server-updates";
import { formatRelativeTime } from "../../../client/time-format.ts";
import { autoUpdateNote, newerVersion } from "./server-update-texts.ts";
import { isServerUpdateRunning } from "./server-updates-query.ts";
import { UpdateProgress } from "./update-progress.tsx";

const DOCKER_UPDATE_COMMAND = "docker compose pull && docker compose up -d";

/** What an update does now, or what one would do. */
export function UpdateStatusDetail({ status }: { status: ServerUpdateStatus }) {
  const { install, job, auto, latest, updaterError } = status;
  if (job && isServerUpdateRunning(status)) {
    // Only a pull started by automatic updates counts as fetching ahead. With auto.version "1.4.0"
    // the text gets "Velmora 1.4.0"; without any version it gets "the new version".
    const isAhead = auto?.enabled && auto.state === "downloading" && job.state === "pulling";
    const version = auto?.version ?? latest?.version;
    const ahead = version ? `Velmora ${version}` : "the new version";
    // Spreading false adds nothing, so ahead is left out altogether unless the download runs
    // ahead.
    return <UpdateProgress job={job} {...(isAhead && { ahead })} />;
  }
  if (install === "source") {
    return "This server was built from source; update it by rebuilding its image.";
  }
  if (install === "manual") {
    return (
      <>
        {updaterError ?? "This server has no updater service."} To update, run{" "}
        <code className="font-mono wrap-anywhere">{DOCKER_UPDATE_COMMAND}</code> on its host, in the
        folder with compose.yaml.
      </>
    );
  }
  // Asked before the finished job, so a note hides the "Updated …" line.
  const note = autoUpdateNote(status);
  if (note) return note;
  if (job?.state === "done" && job.finishedAt) {
    return `Updated ${formatRelativeTime(job.finishedAt)}.`;
  }
  // Null leaves the wrapper in ServerUpdatesSection empty, and its empty:hidden then takes away
  // the margin too.
  if (!newerVersion(status)) return null;
  return auto?.enabled
    ? "This server updates itself as soon as nothing is running. Update now restarts it right away, and replies being written stop."
    : "Downloads the new version and restarts the server. Replies being written stop; the apps reconnect by themselves.";
}
