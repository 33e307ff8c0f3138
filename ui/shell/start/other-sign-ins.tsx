/*
 * Lists the ways in beside the password: a button for each identity provider and, where available,
 * a passkey. An error shown here has two sources, the address after a return from a provider, or a
 * start that failed on this page. Passkey errors are kept apart in PasskeySignIn.
 */
import type { OidcSignInOption } from "@velmora/protocol/accounts";
import { LogIn } from "lucide-react";
import { useEffect, useState } from "react";
import { startIdentitySignIn } from "../../client/auth-flows.ts";
import { describeError } from "../../client/describe-error.ts";
import { passkeysAvailable } from "../../client/passkeys.ts";
import { clearSignInQuery, signInErrorFromUrl } from "../../client/sign-in-errors.ts";
import { Button } from "../../kit/button.tsx";
import { ErrorText } from "./error-text.tsx";
import { PasskeySignIn } from "./passkey-sign-in.tsx";

export interface OtherSignInsProps {
  providers: readonly OidcSignInOption[];
  onPending: () => void;
}

/** Signing in without a password of this server. */
export function OtherSignIns({ providers, onPending }: OtherSignInsProps) {
  const [leavingTo, setLeavingTo] = useState<string>();
  // A sign-in that failed at the provider's comes back with the reason in the address.
  const [error, setError] = useState(() => signInErrorFromUrl());
  // Runs after the first render, when the state above has already read the error. Clearing the
  // address any earlier would lose the reason.
  useEffect(clearSignInQuery, []);

  const goTo = async (id: string) => {
    // Marks one provider as loading and disables the others, so that a second sign-in can't be
    // started beside the first.
    setLeavingTo(id);
    setError(undefined);
    try {
      await startIdentitySignIn(id);
    } catch (failure) {
      // Reset only on failure, to make the buttons usable again. After a successful start they
      // stay as they are while the browser goes to the provider.
      setLeavingTo(undefined);
      setError(describeError(failure).message);
    }
  };

  return (
    <div className="flex flex-col gap-2.5 px-6 pb-6">
      <div aria-hidden className="mb-1.5 flex items-center gap-3 text-sm text-muted">
        <span className="flex-1 border-t" />
        or
        <span className="flex-1 border-t" />
      </div>
      {providers.map(({ id, name }) => (
        <Button
          key={id}
          size="lg"
          leadingIcon={LogIn}
          loading={leavingTo === id}
          disabled={leavingTo !== undefined && leavingTo !== id}
          onClick={() => void goTo(id)}
        >
          Continue with {name}
        </Button>
      ))}
      <ErrorText message={error} />
      {passkeysAvailable() && <PasskeySignIn onPending={onPending} />}
    </div>
  );
}
