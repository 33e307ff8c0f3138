import type { AuditDetail, AuditKind } from "@velmora/protocol/audit";

/** Who did something, as the activity log names them. */
export interface AuditActor {
  /** Null when nobody signed in did it. */
  readonly actorId: string | null;
  /** A username; for a failed sign-in the one that was tried. */
  readonly actor: string | null;
  readonly ip: string | null;
}

export interface AuditDraft {
  readonly kind: AuditKind;
  /** What it was done to, by name or id. */
  readonly target?: string | null | undefined;
  /** One line for people. */
  readonly summary: string;
  /** Entries without a value are left out. */
  readonly detail?: { readonly [Name in string]?: AuditDetail[string] | undefined } | undefined;
}

/** Never fails what it records. */
export type RecordActivity = (who: AuditActor, drafts: AuditDraft | readonly AuditDraft[]) => void;
