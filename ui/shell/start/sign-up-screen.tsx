/*
 * Collects the details of a new account and sends them as a request; nobody is signed in by it.
 * The caller decides what follows, which in StartScreen is the pending screen.
 */
import { requestAccount } from "../../client/auth-flows.ts";
import { AccountForm } from "./account-form.tsx";
import { AuthCard } from "./auth-card.tsx";
import { BackToSignIn } from "./back-to-sign-in.tsx";

export interface SignUpScreenProps {
  onBack: () => void;
  /** The request is stored. */
  onDone: () => void;
}

export function SignUpScreen({ onBack, onDone }: SignUpScreenProps) {
  return (
    <AuthCard
      title="Create an account"
      subtitle="An admin approves new accounts before they can sign in."
      footer={<BackToSignIn onBack={onBack} />}
    >
      <AccountForm
        submitLabel="Request account"
        onSubmit={async (values) => {
          // A rejection skips onDone and reaches AccountForm through the promise of onSubmit, so
          // the person stays on this screen.
          await requestAccount(values);
          onDone();
        }}
      />
    </AuthCard>
  );
}
