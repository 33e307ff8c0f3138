import { Refusal } from "@velmora/protocol/refusal";

/** A host can't be reached or used. The message is a sentence for people. */
export class SshError extends Refusal {
  override readonly name = "SshError";

  constructor(message: string, options?: ErrorOptions) {
    super("workspace_unavailable", message, {}, options);
  }
}
