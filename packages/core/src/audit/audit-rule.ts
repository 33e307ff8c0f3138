import type { UserSummary } from "@velmora/protocol/accounts";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { AuditDraft } from "./audit-draft.ts";

/** What rules may look up. */
export interface AuditEnv {
  /** The effective system settings. */
  readonly settings: () => SettingsSchema;
  /** Null when there is no such account. */
  readonly user: (id: string) => UserSummary | null | Promise<UserSummary | null>;
  readonly secretIds: () => ReadonlySet<string> | Promise<ReadonlySet<string>>;
}

export interface AuditedCall<Input, Result, Before> {
  readonly input: Input;
  readonly result: Result;
  /** Absent when it couldn't be read. */
  readonly before: Before | undefined;
  readonly env: AuditEnv;
}

/**
 * Says what the activity log keeps of a call. These are methods, whose parameters TypeScript doesn't
 * hold against each other: whoever knows a procedure only by its name can so hand the rule its call.
 */
export interface AuditRule<Input = unknown, Result = unknown, Before = unknown> {
  /** Reads what the call is about to change. */
  before?(input: Input, env: AuditEnv): Before | Promise<Before>;
  describe(
    call: AuditedCall<Input, Result, Before>,
  ): AuditDraft | readonly AuditDraft[] | undefined;
}

export interface AuditSkip {
  /** Why nothing is recorded. */
  readonly skip: string;
}

export type AuditEntry<Input = unknown, Result = unknown> = AuditRule<Input, Result> | AuditSkip;

export function isSkip(entry: AuditEntry): entry is AuditSkip {
  return "skip" in entry;
}

/** A rule that compares with what was there before the call. */
export function comparing<Input, Result, Before>(
  before: (input: NoInfer<Input>, env: AuditEnv) => Before | Promise<Before>,
  describe: AuditRule<Input, Result, Before>["describe"],
): AuditRule<Input, Result, Before> {
  return { before, describe };
}
