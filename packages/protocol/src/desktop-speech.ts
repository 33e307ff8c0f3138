/** Dictation by the Mac itself, as the desktop app's windows see it. */

export interface SpeechAvailability {
  readonly available: boolean;
  readonly locales: readonly string[];
}

export type SpeechStart =
  | { readonly ok: true; readonly id: number; readonly locale: string }
  /** With the code `unsupported` the Mac doesn't know the language. */
  | { readonly ok: false; readonly code: string; readonly message: string };

/** What a running dictation says. */
export type SpeechUpdate =
  /** The system fetches the language's model; between 0 and 1. */
  | { readonly id: number; readonly preparing: number }
  /** The whole transcript so far. */
  | { readonly id: number; readonly text: string }
  | { readonly id: number; readonly error: string; readonly code: string };
