import { Refusal } from "@velmora/protocol/refusal";

/** What a person can't do with a connector of their own, in a sentence for them. */
export class PersonalConnectorError extends Refusal {
  override readonly name = "PersonalConnectorError";
  declare readonly code: "not_found" | "invalid_request" | "limit";

  constructor(code: PersonalConnectorError["code"], message: string) {
    super(code, message);
  }
}
