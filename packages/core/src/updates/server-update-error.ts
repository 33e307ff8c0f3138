/** Why a server can't be updated, as a sentence for admins. */
export class ServerUpdateError extends Error {
  override readonly name = "ServerUpdateError";
  readonly code: "source_build" | "no_updater" | "updater_failed" | "updater_old";

  constructor(code: ServerUpdateError["code"], message: string) {
    super(message);
    this.code = code;
  }
}
