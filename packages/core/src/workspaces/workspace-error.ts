import { Refusal } from "@velmora/protocol/refusal";

/** A folder can't be opened, made or reached. The message is a sentence for people. */
export class WorkspaceError extends Refusal {
  override readonly name = "WorkspaceError";

  constructor(message: string, options?: ErrorOptions) {
    super("workspace_unavailable", message, {}, options);
  }
}
