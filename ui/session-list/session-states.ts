import type { SessionSummary } from "@velmora/protocol/domain";

/** What sessions are grouped by: each belongs to the first state that fits. */
export const SESSION_STATES: readonly {
  readonly key: string;
  readonly label: string;
  readonly fits: (session: SessionSummary) => boolean;
}[] = [
  { key: "waiting", label: "Needs your attention", fits: ({ status }) => status === "waiting" },
  { key: "running", label: "Running", fits: ({ status }) => status === "running" },
  { key: "unread", label: "Finished", fits: ({ finishedUnseen }) => finishedUnseen === true },
  { key: "idle", label: "Idle", fits: () => true },
];
