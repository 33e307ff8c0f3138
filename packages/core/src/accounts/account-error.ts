import { Refusal } from "@velmora/protocol/refusal";

export type AccountErrorCode =
  | "setup_done"
  | "not_found"
  | "rate_limited"
  | "invalid_credentials"
  | "disabled"
  | "pending"
  | "exists"
  | "signup_closed"
  | "invalid_invite"
  | "last_admin"
  | "expired"
  | "oidc_failed"
  | "identity_taken"
  | "no_account"
  | "denied"
  | "last_sign_in";

/** Whoever tries too often hears the same, whatever they tried. */
export const tooManyAttempts = () =>
  new AccountError("rate_limited", "Too many attempts. Try again in a few minutes.");

/** A refusal around accounts and sign-ins. The message is a sentence for the person who asked. */
export class AccountError extends Refusal {
  override readonly name = "AccountError";
  declare readonly code: AccountErrorCode;

  constructor(code: AccountErrorCode, message: string) {
    super(code, message);
  }
}
