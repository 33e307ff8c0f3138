/** Why a phrase wasn't transcribed, as a sentence for people. */
export class TranscribeError extends Error {
  override readonly name = "TranscribeError";
  readonly status: number;
  /** How long the service asks to wait. */
  readonly retryAfterMs: number | undefined;

  constructor(message: string, status: number, retryAfterMs?: number) {
    super(message);
    this.status = status;
    this.retryAfterMs = retryAfterMs;
  }
}
