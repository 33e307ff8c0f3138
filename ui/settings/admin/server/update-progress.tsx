/*
 * Shows an update job as a line of text and, once there is something to measure, a progress bar.
 */
import type { ServerUpdateJob } from "@velmora/protocol/server-updates";
import { ProgressBar } from "../../../kit/progress-bar.tsx";
import { updateProgressText } from "./server-update-texts.ts";

interface UpdateProgressProps {
  job: ServerUpdateJob;
  /** The version that is fetched while people go on working. */
  ahead?: string;
}

export function UpdateProgress({ job, ahead }: UpdateProgressProps) {
  // A restart fills the bar whatever the last percentage was, and shows it even if the job has no
  // progress.
  const isRestarting = job.state === "restarting";
  // Goes from 0 to 100, while the bar takes 0 to 1: 45 becomes 0.45 and is read out as "45%". The
  // 0 for missing progress is not seen, as the bar is then hidden or full.
  const percent = job.progress?.percent ?? 0;
  return (
    <>
      <p className="tabular-nums">{updateProgressText(job, ahead)}</p>
      {(job.progress || isRestarting) && (
        <ProgressBar
          value={isRestarting ? 1 : percent / 100}
          aria-label="Server update"
          aria-valuetext={isRestarting ? "Restarting" : `${percent}%`}
          className="my-1.5 max-w-80"
        />
      )}
    </>
  );
}
