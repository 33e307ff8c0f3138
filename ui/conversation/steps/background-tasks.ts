/*
 * Finds the id of a background task in a command's result and words how tasks stand, one by one or
 * as a group.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import type { ToolResultPart } from "@velmora/protocol/messages";
import { BACKGROUND_ID } from "@velmora/protocol/tool-texts";
import { toolResultPlainText } from "./tool-call-input.ts";

/** The task that a command became when it was started in the background. */
export const backgroundTaskId = (result: ToolResultPart | undefined): string | null =>
  BACKGROUND_ID.exec(toolResultPlainText(result))?.[1] ?? null;

export const TASK_STATUS_LABELS = { done: "Done", failed: "Failed", stopped: "Stopped" } as const;

export function taskStatusLabel({ status, exitCode }: BackgroundTask): string {
  // Has to come before the lookup below, which has no label for a running task.
  if (status === "running") return "Running";
  // A failed task without an exit code falls through to "Failed".
  if (status === "failed" && exitCode !== null) return `Exit code ${exitCode}`;
  return TASK_STATUS_LABELS[status];
}

export function backgroundCommandsText(completed: number, running: number): string {
  const commands = (count: number) => `${count} background command${count === 1 ? "" : "s"}`;
  // With none completed the noun moves to the running count: 0 and 2 give "2 background commands
  // running".
  if (completed === 0) return `${commands(running)} running`;
  return `${commands(completed)} completed${running > 0 ? `, ${running} running` : ""}`;
}
