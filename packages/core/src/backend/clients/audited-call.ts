/*
 * Records in the activity log what admin procedures change, around the handler's own run. A rule
 * from auditEntry may read the old state first; then the handler runs, and the rule's describe
 * turns input, result and old state into drafts for the audit service. An error in either step of
 * the rule costs log detail, not the call, while an error of the handler goes to the caller and
 * nothing is recorded.
 */
import { ADMIN_PROCEDURES } from "@velmora/protocol/rpc/access";
import type { AuditDraft } from "../../audit/audit-draft.ts";
import { type AuditEnv, type AuditRule, isSkip } from "../../audit/audit-rule.ts";
import { auditEntry } from "../../audit/audit-rules.ts";
import { isLocal } from "../backend-platform.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";

export interface Call {
  readonly procedure: string;
  readonly input: unknown;
  readonly context: CallContext;
}

/** Runs a handler, and writes to a server's activity log what an admin changed by it. */
export async function auditedCall(
  call: Call,
  run: () => unknown,
  services: Services,
): Promise<unknown> {
  const rule = ruleOf(call.procedure, services);
  // The one who did it, even when the call ends their own sign-in.
  const { auth, client } = call.context.connection;
  if (!rule || !auth) return run();
  const env = auditEnv(services);
  // Has to come before run(), which may overwrite the old value.
  const before = await readBefore(rule, call.input, env);
  const result = await run();
  const who = { actorId: auth.user.id, actor: auth.user.username, ip: client.ip || null };
  const drafts = describe(rule, { input: call.input, result, before, env }, call, services);
  if (drafts) services.audit.record(who, drafts);
  return result;
}

/**
 * Null means that the call just runs: on a local platform, for a procedure that isn't admin-only,
 * or where the entry is missing or a skip.
 */
function ruleOf(procedure: string, { platform }: Services): AuditRule | null {
  if (isLocal(platform) || !ADMIN_PROCEDURES.has(procedure)) return null;
  const entry = auditEntry(procedure);
  return !entry || isSkip(entry) ? null : entry;
}

/** What can't be read is missing in the log, and stops nothing. */
async function readBefore(rule: AuditRule, input: unknown, env: AuditEnv): Promise<unknown> {
  try {
    return await rule.before?.(input, env);
  } catch {
    return undefined;
  }
}

function describe(
  rule: AuditRule,
  happened: Parameters<AuditRule["describe"]>[0],
  { procedure }: Call,
  { platform }: Services,
): AuditDraft | readonly AuditDraft[] | undefined {
  // The handler has finished by now, so a throw would report a failure for a call that succeeded.
  try {
    return rule.describe(happened);
  } catch (error) {
    platform.logger.error(`describing ${procedure} for the activity log failed`, error);
    return undefined;
  }
}

/**
 * The members are functions, so that a rule's before reads the state ahead of the change and its
 * describe the state after it.
 */
function auditEnv({ settings, accounts, database }: Services): AuditEnv {
  return {
    settings: () => settings.effective,
    user: (id) => accounts.list().find((account) => account.id === id) ?? null,
    secretIds: () =>
      new Set(database.all<{ id: string }>("SELECT id FROM secrets").map(({ id }) => id)),
  };
}
