/*
 * Shows that a codespace is being woken or set up, with a clock of the time since it began.
 * Whether a codespace is given decides the wording.
 */
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { Spinner } from "../../kit/spinner.tsx";

export interface CodespaceProgressProps {
  repo: string;
  /** When it began. */
  since: number;
  /** The one that the repository has already. */
  codespace: CodespaceSummary | undefined;
}

export function CodespaceProgress({ repo, since, codespace }: CodespaceProgressProps) {
  // Never below zero, in case the ticker's time lies before `since`.
  const seconds = Math.max(0, Math.round((useNowTicker(true) - since) / 1000));
  // Minutes and two-digit seconds: 125 seconds become "2:05". The clock is hidden from screen
  // readers, so the status isn't read out at every tick.
  const time = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
  return (
    <div role="status" className="rounded-lg border bg-surface-sunken px-4 py-3.5">
      <p className="flex items-center gap-2.5">
        <Spinner />
        <span className="min-w-0 flex-1 truncate">
          {codespace ? "Waking" : "Setting up"} {repo}…
        </span>
        <span aria-hidden className="text-muted tabular-nums">
          {time}
        </span>
      </p>
      <p className="mt-2 text-muted text-sm">
        {codespace
          ? "It takes up to a minute. Velmora wakes it again whenever it has gone to sleep."
          : "A new codespace takes one to three minutes the first time; after that it only needs waking. You can close this: it keeps going."}
      </p>
    </div>
  );
}
