/*
 * Lets a person sign in to or out of their own Claude plan, on servers where each person uses
 * their own. The shared status query decides what is shown: nothing, the account with a sign-out
 * button, or the setup steps. Signing out refreshes that query, which in turn brings the setup
 * back.
 */
import { useClaudeCodeStatus } from "../../client/plan-queries.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { SETTING_LIST_ROW_CLASS } from "../../kit/icon-tile.tsx";
import { claudeAccountText } from "../plans/claude-account-text.ts";
import { ClaudePlanSetup } from "../plans/claude-plan-setup.tsx";
import { SettingsSection } from "../settings-section.tsx";

/** The person's own sign-in to the Claude plan whose models the server offers. */
export function ClaudePlanSection() {
  const { data: status } = useClaudeCodeStatus();
  // Failures are shown as a toast, since the section has no place of its own for an error.
  const { run } = useActionError({ toast: true });
  // Also covers the time before the status has loaded, so the section appears only once it is
  // known to apply.
  if (!status?.perPerson || !status.installed) return null;
  const signOut = () =>
    run(async () => {
      await rpcClient.call("claudeCode.signOut", {});
      // Comes after the sign-out, because a status fetched earlier could still say that the person
      // is signed in. If the sign-out fails, this is skipped and the account stays on display.
      await queryClient.invalidateQueries({ queryKey: queryKeys.claudeCode });
    });
  return (
    <SettingsSection
      title="Claude plan"
      description="This server offers the models of a Claude plan. Sign in to yours to use them: your plan’s limits apply to what you ask, and nobody else uses your sign-in."
    >
      {status.signedIn ? (
        <div className={SETTING_LIST_ROW_CLASS}>
          <p className="min-w-0 flex-1 truncate">{claudeAccountText(status) || "Signed in"}</p>
          <Button size="sm" onClick={signOut}>
            Sign out
          </Button>
        </div>
      ) : (
        <div className="flex flex-col items-start gap-3">
          <ClaudePlanSetup>{(primary) => primary}</ClaudePlanSetup>
        </div>
      )}
    </SettingsSection>
  );
}
