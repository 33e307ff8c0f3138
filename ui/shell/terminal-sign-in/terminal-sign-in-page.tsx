import { useSearch } from "@tanstack/react-router";
import { TerminalSignInApproval } from "./terminal-sign-in-approval.tsx";

/** The page that a terminal's link opens. */
export default function TerminalSignInPage() {
  const { code }: { code?: string } = useSearch({ strict: false });
  return <TerminalSignInApproval initialCode={code ?? ""} />;
}
