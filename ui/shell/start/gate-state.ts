import type { AuthStatus, UserSummary } from "@velmora/protocol/accounts";

/** What a window shows before, and instead of, the app. */
export type StartGateState =
  /** Nothing is known yet. */
  | { readonly name: "loading" }
  /** The desktop app doesn't know where its backend runs. */
  | { readonly name: "connection" }
  /** The server has no account yet. */
  | { readonly name: "setup" }
  /** This computer's own backend has nobody yet. */
  | { readonly name: "localSetup" }
  | { readonly name: "invite"; readonly token: string }
  | { readonly name: "inviteCode" }
  | { readonly name: "signup" }
  /** An admin has to approve the account. */
  | { readonly name: "pending" }
  | { readonly name: "login" }
  /** Signed in with a temporary password. */
  | { readonly name: "changePassword"; readonly user: UserSummary }
  | { readonly name: "app"; readonly user: UserSummary };

export const gateStateForUser = (user: UserSummary): StartGateState => ({
  name: user.mustChangePassword ? "changePassword" : "app",
  user,
});

export function gateStateFromStatus(
  status: AuthStatus,
  inviteToken: string | null,
): StartGateState {
  if (status.user) return gateStateForUser(status.user);
  if (status.setupRequired) return { name: status.local ? "localSetup" : "setup" };
  return inviteToken ? { name: "invite", token: inviteToken } : { name: "login" };
}

export const inviteTokenFromHash = (hash: string): string | null =>
  /^#\/invite\/([^/?#]+)/.exec(hash)?.[1] ?? null;
