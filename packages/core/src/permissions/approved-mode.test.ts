/*
 * Checks that a mode is read from the first sentence whatever follows it, and that Plan, in which
 * no approved plan is carried out, gives null.
 */
import { PLAN_MODE_OFF } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { approvedMode } from "./approved-mode.ts";

test.each([
  ["The person approved the plan; the permission mode is now Accept edits. Go.", "acceptEdits"],
  ["The person approved the plan; the permission mode is now Ask.", "default"],
  ["The person approved the plan; the permission mode is now Plan.", null],
  ["The person did not approve the plan.", null],
  [PLAN_MODE_OFF, null],
])("%s → %s", (result, mode) => expect(approvedMode(result)).toBe(mode));
