/*
 * Shows fixed text and a way back: nothing here asks whether the approval has come, so the person
 * has to sign in again.
 */
import { AuthCard } from "./auth-card.tsx";
import { BackToSignIn } from "./back-to-sign-in.tsx";

export function PendingApprovalScreen({ onBack }: { onBack: () => void }) {
  return (
    <AuthCard title="Waiting for approval" footer={<BackToSignIn onBack={onBack} />}>
      <p className="p-6 text-md text-secondary">
        Your account is waiting for an admin to approve it. Once they do, sign in with your username
        and password.
      </p>
    </AuthCard>
  );
}
