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
export class AccountError extends Error {
  override readonly name = "AccountError";
  readonly code: AccountErrorCode;

  constructor(code: AccountErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}
