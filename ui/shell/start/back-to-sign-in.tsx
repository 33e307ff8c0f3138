/*
 * A link-styled button that leaves the actual step back to its caller.
 */
import { LinkButton } from "./link-button.tsx";

export function BackToSignIn({ onBack }: { onBack: () => void }) {
  return <LinkButton onClick={onBack}>Back to sign in</LinkButton>;
}
