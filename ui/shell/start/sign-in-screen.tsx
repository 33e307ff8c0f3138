/*
 * Puts the password form first in a card and adds the other ways in only where at least one can be
 * offered. A finished sign-in and an account that still waits are both reported through the
 * caller's callbacks, so the screen keeps no state and picks no next step itself.
 */
import type { OidcSignInOption, UserSummary } from "@velmora/protocol/accounts";
import type { ReactNode } from "react";
import { passkeysAvailable } from "../../client/passkeys.ts";
import { surface } from "../../client/platform.ts";
import { AuthCard } from "./auth-card.tsx";
import { OtherSignIns } from "./other-sign-ins.tsx";
import { PasswordSignIn } from "./password-sign-in.tsx";

export interface SignInScreenProps {
  /**
   * Undefined counts as an empty list, for instance while the caller has no status yet.
   */
  providers?: readonly OidcSignInOption[] | undefined;
  onSignedIn: (user: UserSummary) => void;
  /** The account still waits for an admin. */
  onPending: () => void;
  footer: ReactNode;
}

/**
 * With two providers but a surface other than "web", offered is empty, and OtherSignIns shows only
 * if passkeysAvailable() is true.
 */
export function SignInScreen({ providers, onSignedIn, onPending, footer }: SignInScreenProps) {
  // The desktop app can't take back what an identity provider sends to a browser.
  const offered = surface === "web" ? (providers ?? []) : [];
  return (
    <AuthCard title="Welcome back" subtitle="Sign in to continue to Velmora." footer={footer}>
      <PasswordSignIn onSignedIn={onSignedIn} onPending={onPending} />
      {(offered.length > 0 || passkeysAvailable()) && (
        <OtherSignIns providers={offered} onPending={onPending} />
      )}
    </AuthCard>
  );
}
