/*
 * Leads from an invite code to a new account in two steps, with the code itself as the only state.
 * While it is undefined the code form shows; once accepted, it becomes the signup screen's token.
 * Both steps share one footer.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { useState } from "react";
import { BackToSignIn } from "./back-to-sign-in.tsx";
import { InviteCodeForm } from "./invite-code-form.tsx";
import { InviteSignupScreen } from "./invite-signup-screen.tsx";

export interface InviteCodeScreenProps {
  onSignedIn: (user: UserSummary) => void;
  onBack: () => void;
}

/** First the code, then the account that it allows. */
export function InviteCodeScreen({ onSignedIn, onBack }: InviteCodeScreenProps) {
  const [code, setCode] = useState<string>();
  const footer = <BackToSignIn onBack={onBack} />;
  if (code === undefined) return <InviteCodeForm onAccepted={setCode} footer={footer} />;
  return <InviteSignupScreen token={code} onSignedIn={onSignedIn} footer={footer} />;
}
