/*
 * Decides what the activity log keeps of a call to a procedure, in one table keyed by the
 * procedure's name. An entry is either a skip with its reason or a rule. auditEntry finds the
 * entry; before, if there is one, has to run ahead of the call and describe after it, since
 * describe may need both the old state and the result. Rules built with comparing get their old
 * state from accountBefore, settingBefore, savedService or the stored secret ids. Settings and
 * most provider changes are worded by their own modules, the rest here.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import type { DecisionServiceConfig, DecisionServiceDraft } from "@velmora/protocol/decisions";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { SettingsPath } from "@velmora/protocol/settings";
import type { z } from "zod";
import { getAt } from "../json-path.ts";
import type { AuditDraft } from "./audit-draft.ts";
import { type AuditEntry, type AuditEnv, comparing } from "./audit-rule.ts";
import { changedFields, providerDraft, providerRemoval } from "./provider-rules.ts";
import { hostOf, oneLine } from "./redaction.ts";
import { describeSettingsChange } from "./settings-change.ts";

type Procedures = AppContract["procedures"];
/**
 * Checks the table below through satisfies: a name has to exist in the contract, and a rule sees
 * the input and output types of its own procedure. The names are optional, so a forgotten one
 * compiles and only shows in the test that compares the table with ADMIN_PROCEDURES.
 */
type Rules = {
  readonly [Name in keyof Procedures]?: AuditEntry<
    z.infer<Procedures[Name]["input"]>,
    z.infer<Procedures[Name]["output"]>
  >;
};

const reads = { skip: "Reads only." };
const trial = { skip: "A trial that stores nothing." };
const looks = { skip: "Looks for servers or asks them again, and stores nothing." };
const abandons = { skip: "Abandons a sign-in that has not finished." };

/**
 * Gives null for an unknown account, and maybe a promise, so rules that use it must cope with a
 * missing before.
 */
const accountBefore = ({ id }: { readonly id: string }, env: AuditEnv) => env.user(id);
/**
 * Reads the effective settings at the path and leaves the layer aside, which only goes into the
 * detail.
 */
const settingBefore = ({ path }: { readonly path: SettingsPath }, env: AuditEnv) =>
  getAt(env.settings(), path);

/**
 * What the activity log keeps of each procedure for admins: every one has a rule, or a reason to have
 * none. Values of secrets never get into a draft; names and ids do.
 */
export const AUDIT_RULES = {
  "settings.set": comparing(settingBefore, ({ input: { layer, path, value }, before }) =>
    describeSettingsChange({ operation: "set", layer, path, before, after: value }),
  ),
  "settings.reset": comparing(settingBefore, ({ input: { layer, path }, before }) =>
    describeSettingsChange({ operation: "reset", layer, path, before }),
  ),
  "instructions.get": reads,
  "instructions.set": {
    // Keeps the length of the text and not the text itself.
    describe: ({ input }) => ({
      kind: "settings.instructions",
      target: "AGENTS.md",
      summary: "Changed the system instructions",
      detail: { characters: input.content.length },
    }),
  },

  "users.list": reads,
  "users.create": {
    describe: ({ input: { username, role } }) => ({
      kind: "account.created",
      target: username,
      summary: `Created the account ${username}`,
      detail: { role, via: "admin" },
    }),
  },
  "users.update": comparing(accountBefore, ({ before, result }) =>
    before ? describeAccountChange(before, result) : undefined,
  ),
  "users.resetPassword": comparing(accountBefore, ({ input, before }) => {
    // The account may not have been found or read; the id is then the only name left.
    const username = before?.username ?? input.id;
    return {
      kind: "account.password_reset",
      target: username,
      summary: `Reset the password of ${username}`,
    };
  }),
  "users.delete": comparing(accountBefore, ({ input, before }) => {
    // Name and role come from before, because the account is gone once the call is done.
    const username = before?.username ?? input.id;
    return {
      kind: "account.deleted",
      target: username,
      summary: `Deleted the account ${username} and everything it owned`,
      detail: { role: before?.role ?? null },
    };
  }),
  "limits.everyone": { skip: "Reads everyone's usage against their limits." },

  "invites.list": reads,
  "invites.create": {
    describe: ({ result: { invite } }) => ({
      kind: "invite.created",
      target: invite.id,
      summary: `Created an invite for a ${invite.role}`,
      detail: { role: invite.role, expiresAt: invite.expiresAt },
    }),
  },
  "invites.revoke": {
    describe: ({ input: { id } }) => ({
      kind: "invite.revoked",
      target: id,
      summary: "Revoked an invite",
    }),
  },

  "oidc.list": reads,
  "oidc.save": {
    describe: ({ input: { name, newAccounts }, result }) => ({
      kind: "identity.saved",
      target: result.id,
      summary: `Saved the single sign-on provider ${name}`,
      detail: { newAccounts },
    }),
  },
  "oidc.remove": {
    describe: ({ input: { id } }) => ({
      kind: "identity.removed",
      target: id,
      summary: `Removed the single sign-on provider ${id}`,
    }),
  },

  "secrets.list": reads,
  "secrets.set": comparing(
    async ({ id }, env) => (await env.secretIds()).has(id),
    ({ input: { id, kind }, before: existed }) => ({
      kind: existed ? "secret.rotated" : "secret.created",
      target: id,
      summary: `${existed ? "Replaced the value of" : "Stored"} the secret ${id}`,
      detail: { secretKind: kind },
    }),
  ),
  "secrets.delete": {
    describe: ({ input: { id } }) => ({
      kind: "secret.deleted",
      target: id,
      summary: `Deleted the secret ${id}`,
    }),
  },

  "shares.list": reads,
  "shares.received": reads,
  "shares.create": {
    // Limits that are absent or zero become undefined through the ||, and a missing list of models
    // is told as all. The duration is rounded to whole hours: 5,400,000 ms is 1.5 and becomes 2,
    // while 1,200,000 ms is 0.33, rounds to 0 and is left undefined. The target is the provider;
    // the share's own id is in the detail, whereas shares.revoke and shares.forget have a share's
    // id as their target.
    describe: ({ input, result: { share } }) => ({
      kind: "provider.shared",
      target: input.providerId,
      summary: `Shared the provider ${share.providerName}${labelOf(input.label)}`,
      detail: {
        share: share.id,
        models: input.models?.join(", ") ?? "all",
        hours: Math.round((input.durationMs ?? 0) / 3_600_000) || undefined,
        maxTokens: input.maxTokens || undefined,
        maxCostUsd: input.maxCostUsd || undefined,
        maxPlanPercent: input.maxPlanPercent || undefined,
        acceptedPlanTerms: input.acceptPlanTerms || undefined,
      },
    }),
  },
  "shares.revoke": {
    describe: ({ input: { id } }) => ({
      kind: "provider.share_ended",
      target: id,
      summary: `Ended the provider share ${id}`,
    }),
  },
  "shares.forget": {
    // Has the same kind as shares.revoke, so only the summary tells the two apart.
    describe: ({ input: { id } }) => ({
      kind: "provider.share_ended",
      target: id,
      summary: `Removed the provider share ${id} from the list`,
    }),
  },
  "shares.redeem": {
    describe: ({ result: { id, name } }) => ({
      kind: "provider.added",
      target: id,
      summary: `Added the shared provider ${name || id}`,
    }),
  },

  "providers.status": reads,
  "providers.planUsage": reads,
  "providers.test": trial,
  "providers.detect": looks,
  "providers.refresh": looks,
  "providers.save": providerDraft("text"),
  "providers.remove": providerRemoval("text"),
  "models.probeTools": trial,
  "models.calculate": { skip: "Reads a model again from its server; nothing that a person set." },

  "imageProviders.status": reads,
  "imageProviders.savedWorkflows": reads,
  "imageProviders.parseWorkflow": { skip: "Reads a workflow file and stores nothing." },
  "imageProviders.test": trial,
  "imageProviders.tryImage": trial,
  "imageProviders.trySound": trial,
  "imageProviders.detect": looks,
  "imageProviders.refresh": looks,
  "imageProviders.save": providerDraft("image"),
  "imageProviders.remove": providerRemoval("image"),

  "decisions.testService": trial,
  "decisions.saveService": comparing(savedService, ({ input, before }) =>
    describeDecisionService(input, before),
  ),
  "decisions.removeService": comparing(savedService, ({ input: { id }, before }) => ({
    kind: "provider.removed",
    target: id,
    summary: `Removed decision service ${before?.name ?? id}`,
    detail: { family: "decision", type: before?.preset ?? before?.type ?? null },
  })),
  "decisions.resetComparison": {
    skip: "Restarts Auto mode's comparison with the decision model; stores no setting.",
  },

  "chatgpt.status": reads,
  "chatgpt.cancel": abandons,
  "chatgpt.signIn": planSignIn("chatgpt", "ChatGPT Plan"),
  "chatgpt.signOut": planSignOut("chatgpt", "ChatGPT Plan"),
  "copilot.status": reads,
  "copilot.cancel": abandons,
  "copilot.signIn": planSignIn("copilot", "GitHub Copilot"),
  "copilot.signOut": planSignOut("copilot", "GitHub Copilot"),
  "openrouter.status": reads,
  "openrouter.cancel": abandons,
  "openrouter.connect": {
    // Says Started because the result is not looked at: the entry doesn't tell whether the
    // connection was completed.
    describe: ({ input: { id, name, type } }) => ({
      kind: "provider.connected",
      target: id,
      summary: `Started connecting OpenRouter as ${name}`,
      detail: { type },
    }),
  },

  "mcp.logs": reads,
  "mcp.test": trial,
  "mcp.import": { skip: "Reads what could be imported and stores nothing." },
  "mcp.cancelSignIn": abandons,
  "mcp.signIn": {
    describe: ({ input: { name } }) => ({
      kind: "connector.signed_in",
      target: name,
      summary: `Started signing in connector ${name}`,
    }),
  },
  "mcp.signOut": {
    describe: ({ input: { name } }) => ({
      kind: "connector.signed_out",
      target: name,
      summary: `Signed connector ${name} out`,
    }),
  },

  "plugins.browse": { skip: "Reads a marketplace and stores nothing." },
  "plugins.install": {
    describe: ({ input: { repo, plugin }, result }) => ({
      kind: "plugin.installed",
      target: result.id,
      summary: `Installed plugin ${plugin}`,
      detail: { source: repo },
    }),
  },
  "plugins.uninstall": {
    describe: ({ input: { id } }) => ({
      kind: "plugin.removed",
      target: id,
      summary: `Removed plugin ${id}`,
    }),
  },
  "plugins.setEnabled": {
    // Uses the kinds and sentences of describePlugin in settings-change.ts, so a plugin reads the
    // same whichever way it is switched. A new wording has to go into both to keep it so.
    describe: ({ input: { id, enabled } }) => ({
      kind: enabled ? "plugin.enabled" : "plugin.disabled",
      target: id,
      summary: `${enabled ? "Enabled" : "Disabled"} plugin ${id} for everyone`,
    }),
  },
  "skills.install": {
    // A length of 0 is falsy and reads as no skills, 1 as 1 skill, 2 as 2 skills. With nothing
    // installed the target is an empty string.
    describe: ({ input: { source }, result: { installed } }) => ({
      kind: "skill.installed",
      target: installed.join(", "),
      summary: `Installed ${installed.length || "no"} skill${installed.length === 1 ? "" : "s"}`,
      detail: { source },
    }),
  },
  "skills.uninstall": {
    describe: ({ input: { name } }) => ({
      kind: "skill.removed",
      target: name,
      summary: `Removed skill ${name}`,
    }),
  },

  "search.test": trial,
  "server.updates": { skip: "Reads the newest version and stores nothing." },
  "server.update": {
    describe: () => ({ kind: "server.update_started", summary: "Started a server update" }),
  },
  "audit.list": { skip: "Reading the log is not recorded; exporting it is." },
  "audit.export": {
    // Filters that were not given are null in the detail. The user filter is put on one line of at
    // most 80 characters, and of the events only their number is kept.
    describe: ({ input: { kind, user }, result: { events } }) => ({
      kind: "audit.exported",
      summary: `Exported ${events.length} activity events`,
      detail: {
        kind: kind ?? null,
        user: user === undefined ? null : oneLine(user, 80),
        events: events.length,
      },
    }),
  },
  "lock.set": {
    describe: () => ({
      kind: "settings.changed",
      target: "screen lock",
      summary: "Set the screen lock",
    }),
  },
  "lock.clear": {
    describe: () => ({
      kind: "settings.changed",
      target: "screen lock",
      summary: "Removed the screen lock",
    }),
  },
  "lock.setAutoLock": {
    describe: ({ input: { minutes } }) => ({
      kind: "settings.changed",
      target: "screen lock",
      summary: "Changed when the screen locks",
      detail: { minutes },
    }),
  },
  "developer.requests": reads,
  "developer.clearRequests": { skip: "Empties a list that is held in memory." },
  "developer.reload": { skip: "Reloads the windows and changes no data." },
} satisfies Rules;

/**
 * A Map and not the table itself, because a plain object would also answer to inherited names such
 * as constructor.
 */
const entries = new Map<string, AuditEntry>(Object.entries(AUDIT_RULES));

export function auditEntry(procedure: string): AuditEntry | undefined {
  return entries.get(procedure);
}

/**
 * Compares the account before with the one the call returned, not with the input, so a field that
 * was sent but stayed the same makes no draft. One call can make up to three drafts: for the role,
 * for disabled, and for name and safeguards together. The old username names the account in all of
 * them.
 */
function describeAccountChange(before: UserSummary, after: UserSummary): AuditDraft[] {
  const { username } = before;
  const drafts: AuditDraft[] = [];
  // Leaving pending is worded as an approval: pending to user gives "Approved bob as user", while
  // user to pending gives "Changed the role of bob from user to pending".
  if (after.role !== before.role) {
    drafts.push({
      kind: "account.role_changed",
      target: username,
      summary:
        before.role === "pending"
          ? `Approved ${username} as ${after.role}`
          : `Changed the role of ${username} from ${before.role} to ${after.role}`,
      detail: { from: before.role, to: after.role },
    });
  }
  if (after.disabled !== before.disabled) {
    drafts.push({
      kind: after.disabled ? "account.disabled" : "account.enabled",
      target: username,
      summary: `${after.disabled ? "Disabled" : "Enabled"} the account ${username}`,
    });
  }
  const fields = (["name", "safeguards"] as const).filter((key) => after[key] !== before[key]);
  if (fields.length > 0) {
    // Only filled when it changed. Of a new name the detail tells that it changed, not what it is.
    const safeguards = fields.includes("safeguards") ? after.safeguards : undefined;
    drafts.push({
      kind: "account.updated",
      target: username,
      summary: `Changed ${fields.join(" and ")} of ${username}`,
      detail: { fields: fields.join(", "), safeguards },
    });
  }
  // Empty when nothing that is compared here differs, for instance after a change of limits alone.
  return drafts;
}

/**
 * Serves both saving and removing. A draft may come without an id, and undefined equals no saved
 * id, so nothing is found and the save counts as an addition.
 */
function savedService(
  { id }: { readonly id?: string | undefined },
  env: AuditEnv,
): DecisionServiceConfig | undefined {
  return env.settings().decisions.services.find((service) => service.id === id);
}

function describeDecisionService(
  input: DecisionServiceDraft,
  saved: DecisionServiceConfig | undefined,
): AuditDraft {
  const { id, name, preset, type, baseUrl } = input;
  // Only the host of the address goes in, so a path or credentials in it do not.
  const detail = { family: "decision", type: preset ?? type, host: hostOf(baseUrl) };
  if (!saved) {
    const summary = `Added decision service ${name}`;
    return { kind: "provider.added", target: id ?? name, summary, detail };
  }
  // Worded with the new name, while the target is the saved id. The fields are null when the draft
  // changes nothing.
  return {
    kind: "provider.changed",
    target: saved.id,
    summary: `Changed decision service ${name}`,
    detail: { ...detail, fields: changedFields(input, saved).join(", ") || null },
  };
}

/**
 * A hoisted function, as it is called while AUDIT_RULES is being built further up; a const down
 * here would not be initialized yet. The summary is made once, because nothing in it depends on
 * the call.
 */
function planSignIn(id: string, name: string) {
  const summary = `Started signing in to ${name}`;
  return { describe: () => ({ kind: "provider.connected", target: id, summary }) as const };
}

function planSignOut(id: string, name: string) {
  const summary = `Signed out of ${name}`;
  return { describe: () => ({ kind: "provider.disconnected", target: id, summary }) as const };
}

/**
 * Only called from within a describe, after the module has loaded, so it can be a const at the
 * end. An empty label adds nothing; Laptop adds “Laptop” in quotes after the word as, kept on one
 * line.
 */
const labelOf = (label: string) => (label ? ` as “${oneLine(label)}”` : "");
