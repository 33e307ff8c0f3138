import { z } from "zod";

/** What the activity log records: a category, a dot and what happened. */
export const AUDIT_KINDS = [
  "signin.success",
  /** Refused: a wrong password, an account that may not sign in, or an invite code that isn't valid. */
  "signin.failed",
  /** Refused without a look, after repeated failures. */
  "signin.blocked",
  "signin.terminal_approved",
  "signin.terminal_denied",
  /** A person showed the QR code that signs a phone in. */
  "signin.pair_shown",
  "account.created",
  "account.updated",
  /** Also when an account that waited was approved. */
  "account.role_changed",
  "account.disabled",
  "account.enabled",
  "account.deleted",
  "account.password_reset",
  "invite.created",
  "invite.revoked",
  "invite.used",
  /** An identity provider for single sign-on, as is `identity.removed`. */
  "identity.saved",
  "identity.removed",
  "settings.changed",
  "settings.reset",
  /** The system's instruction file. */
  "settings.instructions",
  "provider.added",
  "provider.changed",
  "provider.removed",
  "provider.connected",
  "provider.disconnected",
  "provider.shared",
  "provider.share_ended",
  "secret.created",
  "secret.rotated",
  "secret.deleted",
  "connector.added",
  "connector.changed",
  "connector.removed",
  "connector.signed_in",
  "connector.signed_out",
  "plugin.installed",
  "plugin.removed",
  "plugin.enabled",
  "plugin.disabled",
  "plugin.changed",
  "skill.installed",
  "skill.removed",
  "model.hidden",
  "model.unhidden",
  "model.changed",
  /** In place of `settings.changed` for a setting that is a limit. */
  "limits.changed",
  "server.update_started",
  "audit.exported",
] as const;
export type AuditKind = (typeof AUDIT_KINDS)[number];

export function auditCategory(kind: string): string {
  return kind.split(".", 1)[0] ?? kind;
}

export const AUDIT_CATEGORIES: readonly string[] = [...new Set(AUDIT_KINDS.map(auditCategory))];

/** A category without a label shows as itself. */
export const AUDIT_CATEGORY_LABELS: Readonly<Record<string, string>> = {
  signin: "Sign-ins",
  account: "Accounts",
  invite: "Invites",
  identity: "Single sign-on",
  settings: "Settings",
  provider: "Providers",
  secret: "Keys and secrets",
  connector: "Connectors",
  plugin: "Plugins",
  skill: "Skills",
  model: "Models",
  limits: "Limits",
  server: "Server",
  audit: "This log",
};

export const AuditDetail = z.record(
  z.string(),
  z.union([z.string(), z.number(), z.boolean(), z.null()]),
);
export type AuditDetail = z.infer<typeof AuditDetail>;

export const AuditEvent = z.object({
  id: z.string(),
  at: z.number(),
  /** One of `AUDIT_KINDS`, or one that only another version of the server knows. */
  kind: z.string(),
  /** Null when nobody signed in did it. The account may have been deleted since. */
  actorId: z.string().nullable(),
  /** The account's username at the time, or the name that a failed sign-in tried. */
  actor: z.string().nullable(),
  /** What it was done to, by name or id; never a secret's value. */
  target: z.string().nullable(),
  /** One line for people. */
  summary: z.string(),
  detail: AuditDetail.nullable(),
  ip: z.string().nullable(),
});
export type AuditEvent = z.infer<typeof AuditEvent>;

/** How many days the log may keep its events. */
export const RETENTION_DAYS = { min: 7, max: 365, default: 90 } as const;

export const AuditFilter = z.object({
  /** A category or one kind. */
  kind: z.string().max(60).optional(),
  /** Events by or about this username. */
  user: z.string().max(80).optional(),
  /** Both ends count. */
  from: z.number().optional(),
  to: z.number().optional(),
});
export type AuditFilter = z.infer<typeof AuditFilter>;

/** Newest first, as in an export. */
export const AuditPage = z.object({
  events: z.array(AuditEvent),
  /** The cursor of the next, older page. */
  next: z.string().nullable(),
  retentionDays: z.number(),
});
export type AuditPage = z.infer<typeof AuditPage>;

export const AUDIT_EXPORT_MAX = 50_000;

export const AuditExport = z.object({
  exportedAt: z.number(),
  retentionDays: z.number(),
  /** More events matched than an export holds; the newest are in it. */
  truncated: z.boolean(),
  events: z.array(AuditEvent),
});
export type AuditExport = z.infer<typeof AuditExport>;
