/*
 * Maps the gate's state to the one screen that fits it. The state comes in as a prop, while status
 * and connection are read from the gate. The screens report back through callbacks that are gate
 * functions or call show, and that is how the next state comes about; nothing is kept here between
 * renders.
 */
import { ChangePasswordScreen } from "./change-password-screen.tsx";
import { passwordChanged, show, signedIn, useGate } from "./gate.ts";
import type { StartGateState } from "./gate-state.ts";
import { InviteCodeScreen } from "./invite-code-screen.tsx";
import { InviteSignupScreen } from "./invite-signup-screen.tsx";
import { LoadingScreen } from "./loading-screen.tsx";
import { LocalSetupScreen } from "./local-setup-screen.tsx";
import { PendingApprovalScreen } from "./pending-approval-screen.tsx";
import { SetupFooter } from "./setup-footer.tsx";
import { SetupScreen } from "./setup-screen.tsx";
import { SignInFooter } from "./sign-in-footer.tsx";
import { SignInScreen } from "./sign-in-screen.tsx";
import { SignUpScreen } from "./sign-up-screen.tsx";

const toLogin = () => show("login");
const toPending = () => show("pending");

/** The one question that stands between the person and the app. */
export function StartScreen({
  state,
}: {
  /**
   * StartGate deals with these two names before it renders this component, so the switch has no
   * case for them.
   */
  state: Exclude<StartGateState, { name: "app" | "connection" }>;
}) {
  const { status, connection } = useGate();
  // There is no default: a name added to StartGateState needs its own case, or the function ends
  // without a screen.
  switch (state.name) {
    case "loading":
      return <LoadingScreen />;
    // A connection that isn't known yet counts as not local, so withSetupToken is true then as
    // well.
    case "setup":
      return (
        <SetupScreen
          // This computer's own backend knows that it talks to its owner.
          withSetupToken={connection?.mode !== "local"}
          onSignedIn={signedIn}
          footer={<SetupFooter />}
        />
      );
    case "localSetup":
      return <LocalSetupScreen onSignedIn={signedIn} footer={<SetupFooter />} />;
    case "invite":
      return <InviteSignupScreen token={state.token} onSignedIn={signedIn} />;
    case "inviteCode":
      return <InviteCodeScreen onSignedIn={signedIn} onBack={toLogin} />;
    case "signup":
      return <SignUpScreen onBack={toLogin} onDone={toPending} />;
    case "pending":
      return <PendingApprovalScreen onBack={toLogin} />;
    case "changePassword":
      return <ChangePasswordScreen user={state.user} onDone={passwordChanged} />;
    // Without a status the providers are undefined, which SignInScreen takes as none.
    case "login":
      return (
        <SignInScreen
          providers={status?.oidc}
          onSignedIn={signedIn}
          onPending={toPending}
          footer={<SignInFooter />}
        />
      );
  }
}
