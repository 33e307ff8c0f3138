import { Refusal } from "@velmora/protocol/refusal";

/** No model can answer. The message is for people, `fix` the settings page that helps. */
export class ModelUnavailableError extends Refusal {
  override readonly name: string = "ModelUnavailableError";
  readonly fix: string;

  constructor(message: string, fix = "settings/providers") {
    super("invalid_request", message, { fix });
    this.fix = fix;
  }
}

/** An admin hid the model from the person, who is told that there is none of that name. */
export class ModelHiddenError extends ModelUnavailableError {
  override readonly name = "ModelHiddenError";
  readonly ref: string;

  constructor(ref: string) {
    super(`There's no model "${ref}".`, "settings/models");
    this.ref = ref;
  }
}
