/** Why somebody can't dictate, as a sentence for them. */
export class DictationError extends Error {
  override readonly name = "DictationError";
  readonly code: "unavailable" | "preparing" | "too_many" | "not_found";

  constructor(code: DictationError["code"], message: string) {
    super(message);
    this.code = code;
  }
}
