/*
 * Creates an account from an invite token and passes the new user on. The token may come from a
 * typed code, as in InviteCodeScreen. onSignedIn runs only after acceptInvite has resolved, so a
 * refused invite signs nobody in.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import type { ReactNode } from "react";
import { acceptInvite } from "../../client/auth-flows.ts";
import { AccountForm } from "./account-form.tsx";
import { AuthCard } from "./auth-card.tsx";

export interface InviteSignupScreenProps {
  token: string;
  onSignedIn: (user: UserSummary) => void;
  footer?: ReactNode;
}

export function InviteSignupScreen({ token, onSignedIn, footer }: InviteSignupScreenProps) {
  return (
    <AuthCard
      title="You’re invited"
      subtitle="Create your account to join this Velmora."
      footer={footer}
    >
      <AccountForm
        submitLabel="Create account"
        onSubmit={async (values) => onSignedIn(await acceptInvite(token, values))}
      />
    </AuthCard>
  );
}
