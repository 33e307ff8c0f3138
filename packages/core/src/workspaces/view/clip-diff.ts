/*
 * Cuts a diff to the size limit and says whether it was longer: exactly 2,000,000 characters still
 * count as whole.
 */
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import { cutText } from "../../cut-text.ts";

export const MAX_DIFF_CHARS = 2_000_000;

export const NO_DIFF: WorkspaceDiff = { diff: "", truncated: false, base: null };

export function clipDiff(diff: string, base: string | null): WorkspaceDiff {
  return { diff: cutText(diff, MAX_DIFF_CHARS), truncated: diff.length > MAX_DIFF_CHARS, base };
}
