export interface InstallErrorOptions {
  readonly code?: string;
  readonly data?: Readonly<Record<string, unknown>>;
}

/** Why something couldn't be installed or removed, as a sentence for the person who tried. */
export class InstallError extends Error {
  override readonly name = "InstallError";
  readonly code: string;
  readonly data: Readonly<Record<string, unknown>>;

  constructor(message: string, { code = "install_failed", data = {} }: InstallErrorOptions = {}) {
    super(message);
    this.code = code;
    this.data = data;
  }
}
