import { messageOf } from "@velmora/core/message-of";

/** The cases that the controller tells apart. */
export const HelperErrorCode = {
  /** The person held Esc; nothing is typed or clicked until the helper is told to go on. */
  Stopped: -32031,
  /** The app can't be used this way without the person's mouse and keyboard. */
  NotInBackground: -32032,
  NoWindow: -32033,
  /** The helper itself is gone, or doesn't answer. */
  Failed: -32603,
} as const;

export class HelperError extends Error {
  override readonly name = "HelperError";
  readonly code: number;
  readonly data: Readonly<Record<string, unknown>>;

  constructor(message: string, code: number, data: Readonly<Record<string, unknown>> = {}) {
    super(message);
    this.code = code;
    this.data = data;
  }
}

export const isHelperError = (error: unknown, code: number): boolean =>
  error instanceof HelperError && error.code === code;

/** What the agent is told of a failure. */
export function helperMessage(error: unknown): string {
  if (error instanceof HelperError && error.data.permission) {
    const permission =
      error.data.permission === "screenRecording" ? "Screen Recording" : "Accessibility";
    return `Velmora needs the ${permission} permission: the person turns it on in Settings › Computer use.`;
  }
  if (isHelperError(error, HelperErrorCode.Stopped)) {
    return "The person held Esc to stop you. Stop and ask before going on.";
  }
  return messageOf(error);
}
