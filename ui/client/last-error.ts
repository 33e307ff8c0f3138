/** The page's last uncaught error, for problem reports. */
export interface CapturedError {
  readonly message: string;
  readonly at: number;
}

const MESSAGE_MAX = 2_000;

let lastError: CapturedError | undefined;
let installed = false;

export const getLastError = () => lastError;

/**
 * Keeps only the newest error; an earlier one is overwritten.
 */
export function recordLastError(value: unknown, at = Date.now()): void {
  lastError = { message: textOf(value).slice(0, MESSAGE_MAX), at };
}

export function installErrorCapture(): void {
  // A second pair of listeners would record every error twice.
  if (installed || typeof window === "undefined") return;
  installed = true;
  // The event may carry no error object, and then its message is used.
  window.addEventListener("error", (event) => recordLastError(event.error ?? event.message));
  window.addEventListener("unhandledrejection", (event) => recordLastError(event.reason));
}

function textOf(value: unknown): string {
  if (value instanceof Error) return `${value.name}: ${value.message}`;
  if (typeof value === "string") return value;
  try {
    // JSON.stringify returns undefined for undefined or a function and throws on a cycle; String
    // takes over in both cases.
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}
