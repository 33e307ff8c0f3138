/*
 * Chooses the links under the sign-in form from the gate's status. A click only calls show with
 * the name of another step, whose screen StartScreen then renders; the connection line appears
 * whatever the status is.
 */
import { ConnectionLine } from "./connection-line.tsx";
import { show, useGate } from "./gate.ts";
import { LinkButton } from "./link-button.tsx";

/** The ways in for people without an account. */
export function SignInFooter() {
  const status = useGate((gate) => gate.status);
  // Falsy while the status is missing too, so neither link shows before it is known.
  const hasAccounts = status && !status.passwordOnly;
  return (
    <>
      {hasAccounts && status.signup === "open" && (
        <p>
          New here? <LinkButton onClick={() => show("signup")}>Create an account</LinkButton>
        </p>
      )}
      {hasAccounts && !status.local && (
        <p>
          Invited? <LinkButton onClick={() => show("inviteCode")}>I have a code</LinkButton>
        </p>
      )}
      <ConnectionLine />
    </>
  );
}
