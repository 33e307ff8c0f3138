/*
 * Translates the state of a codespace into a label and a badge tone, and tells resting states from
 * passing ones.
 */
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import type { BadgeProps } from "./badge.tsx";

interface StateLook {
  readonly label: string;
  readonly tone: NonNullable<BadgeProps["tone"]>;
}

/** GitHub's words for how a codespace is, and ours. */
export const CODESPACE_STATES: Readonly<Record<string, StateLook>> = {
  Available: { label: "Running", tone: "success" },
  Shutdown: { label: "Stopped", tone: "neutral" },
  Starting: { label: "Starting", tone: "warning" },
  ShuttingDown: { label: "Stopping", tone: "warning" },
  Provisioning: { label: "Creating", tone: "warning" },
  Rebuilding: { label: "Rebuilding", tone: "warning" },
  Failed: { label: "Failed", tone: "danger" },
  Unavailable: { label: "Unavailable", tone: "danger" },
};

/**
 * A state without an entry is shown under its own name: "Archived" gives the label "Archived" in a
 * neutral tone.
 */
export const codespaceState = (state: string): StateLook =>
  CODESPACE_STATES[state] ?? { label: state, tone: "neutral" };

/**
 * A state that isn't listed counts as still changing, and so does one that nobody here knows yet.
 */
const settled = ["Available", "Shutdown", "Failed", "Unavailable", "Archived"];
/** Whether nothing changes until somebody does something. */
export const isSettled = ({ state }: Pick<CodespaceSummary, "state">) => settled.includes(state);
