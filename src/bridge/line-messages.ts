/** From the shell: an answer, or what somebody may listen to. */
export type FromShell =
  | { readonly answers: number; readonly value?: unknown; readonly error?: string }
  | { readonly channel: string; readonly values: readonly unknown[] };

export type ToShell =
  | { readonly ask: number; readonly channel: string; readonly value?: unknown }
  | { readonly channel: string; readonly value?: unknown };
