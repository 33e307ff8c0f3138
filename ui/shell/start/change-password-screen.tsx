/*
 * Asks someone with a temporary password to replace it before going on. The shared password form
 * from the settings does the work; this screen relabels the current password, supplies the submit
 * button and hands `onDone` through. The button is passed as a function so that it can show the
 * form's pending state.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { Button } from "../../kit/button.tsx";
import { ChangePasswordForm } from "../../settings/change-password-form.tsx";
import { AuthCard } from "./auth-card.tsx";

export function ChangePasswordScreen({ user, onDone }: { user: UserSummary; onDone: () => void }) {
  return (
    <AuthCard
      title="Choose a new password"
      subtitle={`${user.name}, an admin gave you a temporary password. Replace it with one only you know.`}
    >
      <div className="p-6">
        <ChangePasswordForm
          currentLabel="Temporary password"
          onDone={onDone}
          actions={(pending) => (
            <Button type="submit" variant="primary" size="lg" loading={pending}>
              Save and continue
            </Button>
          )}
        />
      </div>
    </AuthCard>
  );
}
