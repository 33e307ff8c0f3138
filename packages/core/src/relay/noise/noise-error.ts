export type NoiseErrorCode = "key" | "nonce" | "decrypt" | "short" | "state" | "too_large";

/** What went wrong in a handshake or in sealing. A wrong pre-shared key shows as `decrypt`. */
export class NoiseError extends Error {
  override readonly name = "NoiseError";
  readonly code: NoiseErrorCode;

  constructor(code: NoiseErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}
