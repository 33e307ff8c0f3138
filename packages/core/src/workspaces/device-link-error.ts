export type DeviceLinkErrorCode = "offline" | "timeout" | "unsupported" | "refused" | "failed";

/** Why a person's computer didn't do what it was asked. The message is a sentence for that person. */
export class DeviceLinkError extends Error {
  override readonly name = "DeviceLinkError";
  readonly code: DeviceLinkErrorCode;

  constructor(code: DeviceLinkErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}
