/*
 * Holds the rules by which the lock forms are validated, one schema for a new lock and one for
 * giving the secret in use. The limits of a new secret come from the protocol package; that its
 * two entries agree is checked here.
 */
import { LOCK_PASSWORD_MIN, LOCK_PIN_RE, ScreenLockKind } from "@velmora/protocol/accounts";
import { z } from "zod";

/** The form of a new screen lock; `current` is the secret in place, if there is one. */
export const screenLockSchema = z
  .object({
    kind: ScreenLockKind,
    current: z.string().min(1, "Enter the one you use now.").optional(),
    secret: z.string(),
    confirm: z.string(),
  })
  .superRefine(({ kind, secret, confirm }, context) => {
    const problem = (path: string, message: string) =>
      context.addIssue({ code: "custom", path: [path], message });
    if (kind === "pin" && !LOCK_PIN_RE.test(secret)) problem("secret", "Use 4 to 8 digits.");
    if (kind === "password" && secret.length < LOCK_PASSWORD_MIN)
      problem("secret", `At least ${LOCK_PASSWORD_MIN} characters.`);
    // Runs even when the secret itself was refused, so both fields can carry a message at once.
    if (confirm !== secret)
      problem("confirm", `The ${kind === "pin" ? "PINs" : "passwords"} don’t match.`);
  });

export const currentLockSchema = z.object({
  current: z.string().min(1, "Enter the one you use now."),
});
