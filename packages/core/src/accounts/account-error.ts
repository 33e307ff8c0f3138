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

/** A refusal around accounts and sign-ins. The message is a sentence for the person who asked. */
export class AccountError extends Refusal {
  override readonly name = "AccountError";
  declare readonly code: AccountErrorCode;

  constructor(code: AccountErrorCode, message: string) {
    super(code, message);
  }
}
