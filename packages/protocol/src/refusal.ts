/**
 * Something that a person asked for can't be done. The message is a whole sentence for them, `code` the
 * stable snake_case text by which clients tell cases apart. Over RPC it reaches the caller as it is;
 * every other failure is the backend's own, and only the log has it.
 */
export class Refusal extends Error {
  override readonly name: string = "Refusal";
  readonly code: string;
  readonly data: Readonly<Record<string, unknown>>;

  constructor(
    code: string,
    message: string,
    data: Readonly<Record<string, unknown>> = {},
    options?: ErrorOptions,
  ) {
    super(message, options);
    this.code = code;
    this.data = data;
  }
}
