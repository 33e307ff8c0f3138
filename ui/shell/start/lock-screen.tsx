/*
 * Asks for the PIN or password of a locked window and leaves the secret, the attempt and the
 * remaining wait to useUnlock. The lock status decides the wording and how typing is filtered.
 * Nothing here closes the screen: that follows from a new status, which the gate keeps. The footer
 * begins as a link and turns into LockRecovery on a click.
 */
import type { ScreenLockStatus } from "@velmora/protocol/accounts";
import { useState } from "react";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { AuthCard } from "./auth-card.tsx";
import { AuthForm } from "./auth-form.tsx";
import { formatRetryWait } from "./format-retry-wait.ts";
import { LinkButton } from "./link-button.tsx";
import { LockRecovery } from "./lock-recovery.tsx";
import { useUnlock } from "./use-unlock.ts";

export interface LockScreenProps {
  status: ScreenLockStatus;
  /** Of the person who is signed in. */
  name?: string | undefined;
}

/** Stands over everything until the backend says that the lock is off. */
export function LockScreen({ status, name }: LockScreenProps) {
  // Also picks the input's filter. A PIN keeps digits only and then the first 8, so a pasted
  // "1234-5678" becomes "12345678". A maxLength of 8 would cut the paste before the dash is gone
  // and lose the last digit, hence none for a PIN.
  const isPin = status.kind === "pin";
  const noun = isPin ? "PIN" : "password";
  // While wait is above 0 the button is disabled and the remaining time is shown.
  const { secret, setSecret, error, isBusy, wait, unlock } = useUnlock(status.retryAt);
  // Goes one way: nothing here sets it back to false.
  const [isRecovering, setIsRecovering] = useState(false);
  const welcome = name ? `Welcome back, ${name}. ` : "";

  return (
    <AuthCard
      title="Velmora is locked"
      subtitle={`${welcome}Enter your ${noun} to continue.`}
      footer={
        isRecovering ? (
          <LockRecovery noun={noun} />
        ) : (
          <LinkButton onClick={() => setIsRecovering(true)}>Forgot your {noun}?</LinkButton>
        )
      }
    >
      <AuthForm
        onSubmit={(event) => {
          // This form doesn't go through useValidatedForm, so it has to stop the browser's own
          // submit itself, which would reload the page.
          event.preventDefault();
          void unlock();
        }}
      >
        <Field label={isPin ? "PIN" : "Password"} error={error}>
          <TextInput
            type="password"
            value={secret}
            onChange={({ target }) =>
              setSecret(isPin ? target.value.replace(/\D/g, "").slice(0, 8) : target.value)
            }
            inputMode={isPin ? "numeric" : undefined}
            maxLength={isPin ? undefined : 256}
            autoFocus
            autoComplete="off"
            spellCheck={false}
          />
        </Field>
        {wait > 0 && (
          <p role="status" className="text-sm text-secondary tabular-nums">
            Too many wrong tries. Try again in {formatRetryWait(wait)}.
          </p>
        )}
        <Button
          type="submit"
          variant="primary"
          size="lg"
          loading={isBusy}
          disabled={!secret || wait > 0}
        >
          Unlock
        </Button>
      </AuthForm>
    </AuthCard>
  );
}
