/*
 * Signs in with a passkey through the same form hook as the other forms, which supplies the
 * pending flag and the error text.
 */
import { KeyRound } from "lucide-react";
import { z } from "zod";
import { errorCode } from "../../client/describe-error.ts";
import { signInWithPasskey } from "../../client/passkeys.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { ErrorText } from "./error-text.tsx";

/**
 * Empty because nothing is typed; the hook still wants a schema.
 */
const schema = z.object({});

export function PasskeySignIn({ onPending }: { onPending: () => void }) {
  const { errors, pending, onSubmit } = useValidatedForm(schema, {}, async () => {
    try {
      await signInWithPasskey();
    } catch (error) {
      // An account that awaits approval is no form error but leads to another screen. This code is
      // unrelated to the pending flag above.
      if (errorCode(error) !== "pending") throw error;
      onPending();
    }
  });
  return (
    <form noValidate onSubmit={onSubmit({})} className="flex flex-col gap-2.5">
      <Button type="submit" size="lg" leadingIcon={KeyRound} loading={pending}>
        Sign in with a passkey
      </Button>
      <ErrorText message={errors.form} />
    </form>
  );
}
