import { Refusal } from "@velmora/protocol/refusal";

/** Why a server can't be updated, as a sentence for admins. */
export class ServerUpdateError extends Refusal {
  override readonly name = "ServerUpdateError";
  declare readonly code: "source_build" | "no_updater" | "updater_failed" | "updater_old";

  constructor(code: ServerUpdateError["code"], message: string) {
    super(code, message);
  }
}
