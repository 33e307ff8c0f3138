/** What a person can't do with a connector of their own, in a sentence for them. */
export class PersonalConnectorError extends Error {
  override readonly name = "PersonalConnectorError";
  readonly code: "not_found" | "invalid_request" | "limit";

  constructor(code: PersonalConnectorError["code"], message: string) {
    super(message);
    this.code = code;
  }
}
