/*
 * Checks which screen a status and an invite token lead to, and which addresses carry a token.
 */
import type { AuthStatus, UserSummary } from "@velmora/protocol/accounts";
import { expect, test } from "vitest";
import { gateStateFromStatus, inviteTokenFromHash } from "./gate-state.ts";

const nobody: AuthStatus = {
  setupRequired: false,
  signup: "invite",
  user: null,
  local: false,
  oidc: [],
};
const user = { mustChangePassword: false } as UserSummary;

// The rows with "t" beside a user or an unfinished setup pin the order: both win over an invite,
// which counts only when neither applies.
test.each([
  ["app", { user }, "t"],
  ["changePassword", { user: { ...user, mustChangePassword: true } }, null],
  ["setup", { setupRequired: true }, "t"],
  ["localSetup", { setupRequired: true, local: true }, null],
  ["invite", {}, "t"],
  ["login", {}, null],
])("leads to %s", (name, status, invite) => {
  expect(gateStateFromStatus({ ...nobody, ...status }, invite).name).toBe(name);
});

test.each([
  ["#/invite/abc?x=1", "abc"],
  ["#/invite/", null],
  ["#/join/abc", null],
])("the address %s invites with %s", (hash, token) => {
  expect(inviteTokenFromHash(hash)).toBe(token);
});
