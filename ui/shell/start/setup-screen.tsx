/*
 * Creates the server's first account and passes its user on. AccountForm collects the values,
 * setUpFirstAccount sends them, and onSignedIn runs only if that succeeds.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import type { ReactNode } from "react";
import { setUpFirstAccount } from "../../client/auth-flows.ts";
import { AccountForm } from "./account-form.tsx";
import { AuthCard } from "./auth-card.tsx";

export interface SetupScreenProps {
  /**
   * Handed through to AccountForm; the caller decides whether a token is asked for.
   */
  withSetupToken: boolean;
  onSignedIn: (user: UserSummary) => void;
  footer: ReactNode;
}

export function SetupScreen({ withSetupToken, onSignedIn, footer }: SetupScreenProps) {
  return (
    <AuthCard
      title="Set up Velmora"
      subtitle="Create the first account. It becomes the admin, who can add everyone else."
      footer={footer}
    >
      <AccountForm
        submitLabel="Create account"
        withSetupToken={withSetupToken}
        onSubmit={async (values) => onSignedIn(await setUpFirstAccount(values))}
      />
    </AuthCard>
  );
}
