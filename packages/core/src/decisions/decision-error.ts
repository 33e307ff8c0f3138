/** Why there is no decision, as a sentence for people. */
export class DecisionError extends Error {
  override readonly name = "DecisionError";
  readonly code: "unavailable" | "forbidden" | "failed";

  constructor(code: DecisionError["code"], message: string) {
    super(message);
    this.code = code;
  }
}
