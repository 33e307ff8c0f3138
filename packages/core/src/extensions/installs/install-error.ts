import { Refusal } from "@velmora/protocol/refusal";

export interface InstallErrorOptions {
  readonly code?: string;
  readonly data?: Readonly<Record<string, unknown>>;
}

/** Why something couldn't be installed or removed, as a sentence for the person who tried. */
export class InstallError extends Refusal {
  override readonly name = "InstallError";

  constructor(message: string, { code = "install_failed", data = {} }: InstallErrorOptions = {}) {
    super(code, message, data);
  }
}
