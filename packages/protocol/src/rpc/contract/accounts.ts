/** Signing in, the person's own account, and the administration of people and the backend. */
import { z } from "zod";
import {
  AuthSessionSummary,
  AuthStatus,
  AutoLockMinutes,
  ClientKind,
  DeviceSummary,
  NetworkShare,
  NetworkShareChange,
  NewScreenLock,
  OidcSignInOption,
  PasskeySummary,
  Password,
  SafeguardsOverride,
  ScreenLockStatus,
  Username,
  UserRole,
  UserSummary,
} from "../../accounts.ts";
import { AppInfo } from "../../app.ts";
import { AuditExport, AuditFilter, AuditPage } from "../../audit.ts";
import { UserLimits } from "../../limits.ts";
import { UserPrefs } from "../../prefs.ts";
import { ReportChat } from "../../report-chat.ts";
import { ReportDiagnostics } from "../../report-diagnostics.ts";
import { REPORT_LIMITS } from "../../report-limits.ts";
import { ReportApp, ReportImageType, ReportKind, ReportReceipt } from "../../reports.ts";
import { ServerUpdateStatus } from "../../server-updates.ts";
import { SettingsLayer, SettingsPath } from "../../settings.ts";
import { SecretSummary, SettingsSnapshot } from "../../workspaces.ts";
import {
  IdentitySummary,
  InviteSummary,
  OidcProviderInput,
  OidcProviderSummary,
  PairStart,
  TerminalSignInPoll,
  TerminalSignInRequest,
  TerminalSignInStart,
} from "../../ws-auth.ts";
import { Empty, Id, Ok, type Procedures } from "../contract-frame.ts";

/**
 * Trimmed before its length is checked, so a name of spaces alone is refused, and 80 characters
 * are counted without the spaces around it. The parsed value is the trimmed one. New accounts, the
 * local set-up, a person's own account and the administration of users share it, so a changed
 * limit reaches them all.
 */
const PersonName = z.string().trim().min(1).max(80);

/**
 * What a person types to sign in with a password. The password has its own loose bounds here
 * instead of the `Password` schema that applies when one is chosen, so a change to the rules for
 * new passwords doesn't stop people from signing in with an existing one. It isn't trimmed: spaces
 * at its ends count. "auth.login" adds the kind of client.
 */
export const Credentials = z.object({
  username: Username,
  password: z.string().min(1).max(256),
});
/**
 * The parsed form, without the `clientKind` that "auth.login" adds to its input. It shares its
 * name with the schema, so one import serves as both value and type.
 */
export type Credentials = z.infer<typeof Credentials>;

/**
 * Shared by the ways in which people make an account for themselves: "auth.signup" takes it as it
 * is, "auth.setup" adds an optional token and "auth.acceptInvite" the invite, both with the kind
 * of client. It has no role, and a role sent anyway is dropped in parsing, so the caller can't
 * pick one. An admin's "users.create" doesn't use it: there the role is given and the password
 * comes back in the answer.
 */
export const NewAccount = z.object({ username: Username, name: PersonName, password: Password });
/**
 * Inferred from the schema, so a field added there appears here, and code that builds a new
 * account stops compiling until it supplies it.
 */
export type NewAccount = z.infer<typeof NewAccount>;

/** The connection that made the call is signed in; clients that keep their own token store this one. */
export const SignedIn = z.object({ token: z.string(), user: UserSummary });
/**
 * The answer shared by "auth.setup", "auth.login", "auth.acceptInvite", "auth.setupLocal" and
 * "auth.localSignIn", so a client can handle those ways of signing in with the same code. A
 * terminal's sign-in ends in `TerminalSignInPoll` instead, and "auth.signup" gives no token.
 */
export type SignedIn = z.infer<typeof SignedIn>;

/**
 * The roles that can be handed out with a new user or an invite. "users.update" takes `UserRole`
 * instead, so a role added here has to be in that schema too before it can be set on an existing
 * user.
 */
const GivenRole = z.enum(["admin", "user"]);
/**
 * Names a terminal's pending sign-in for the two calls that look at it and decide on it; the
 * deciding call adds `approve`. The terminal itself polls with a separate `pollToken`, so the code
 * alone doesn't fetch the result.
 */
const TerminalCode = z.object({ code: z.string().min(1).max(40) });
/**
 * "users.resetPassword" answers with this alone, and "users.create" adds the new user. Neither
 * call takes a password as input, so this answer is how the admin learns what to pass on to the
 * person.
 */
const TemporaryPassword = z.object({ temporaryPassword: z.string() });

/**
 * A picture as the app hands it to the backend, inside the call itself. Base64 writes 3 bytes as 4
 * characters, so the byte limit is scaled by 4/3: 2,500,000 bytes give 3,333,334 when rounded up,
 * and 8 more make 3,333,342. The extra leaves room for padding, with which a picture of exactly
 * the limit takes 3,333,336 characters. The bound therefore follows `screenshotBytes` when that
 * changes. Unlike `ReportScreenshotInfo`, which describes a picture in the envelope, this has no
 * name or byte count.
 */
const ReportScreenshot = z.object({
  mime: ReportImageType,
  dataBase64: z.string().max(Math.ceil((REPORT_LIMITS.screenshotBytes * 4) / 3) + 8),
  width: z.int().positive(),
  height: z.int().positive(),
});

/**
 * Each key is the full name by which a procedure is called, and the part before the dot is the
 * family that access rules can deny as a whole, so renaming one affects clients and those rules.
 * Some calls belong together: "reports.submit" takes diagnostics and chat in the nullable form in
 * which "reports.prepare" returned them, so the person can leave either out. Its title and
 * description have upper limits alone, while `ReportEnvelope` also trims them and refuses empty
 * ones. Calls that change a setting, a preference or the lock mostly answer with the new state,
 * others with `Ok`.
 */
export const accountsProcedures = {
  "app.info": { input: Empty, output: AppInfo },
  /** Temporary chats outlive a phone app's lost connection until its next `launch`. */
  "app.launch": {
    input: z.object({ install: z.string().min(8).max(80), launch: z.string().min(8).max(80) }),
    output: Ok,
  },

  /** Collects what a report would attach, for the person to see before sending it. */
  "reports.prepare": {
    input: z.object({
      kind: ReportKind,
      diagnostics: z.boolean(),
      chatSessionId: z.string().max(200).nullable(),
    }),
    output: z.object({ diagnostics: ReportDiagnostics.nullable(), chat: ReportChat.nullable() }),
  },
  "reports.submit": {
    input: z.object({
      kind: ReportKind,
      title: z.string().max(REPORT_LIMITS.titleMax),
      description: z.string().max(REPORT_LIMITS.descriptionMax),
      contact: z.string().max(REPORT_LIMITS.contactMax).optional(),
      app: ReportApp,
      diagnostics: ReportDiagnostics.nullable(),
      chat: ReportChat.nullable(),
      screenshots: z.array(ReportScreenshot).max(REPORT_LIMITS.screenshots),
    }),
    output: ReportReceipt,
  },

  "auth.status": { input: Empty, output: AuthStatus },
  /** Creates the first account. */
  "auth.setup": {
    input: NewAccount.extend({ clientKind: ClientKind, setupToken: z.string().optional() }),
    output: SignedIn,
  },
  "auth.login": { input: Credentials.extend({ clientKind: ClientKind }), output: SignedIn },
  /** Leaves the invite open. */
  "auth.checkInvite": { input: z.object({ invite: z.string().min(1).max(200) }), output: Ok },
  "auth.acceptInvite": {
    input: NewAccount.extend({ invite: z.string().min(16).max(200), clientKind: ClientKind }),
    output: SignedIn,
  },
  /** Signs nobody in: an admin has to approve the account first. */
  "auth.signup": { input: NewAccount, output: z.object({ pending: z.literal(true) }) },
  "auth.logout": { input: Empty, output: Ok },
  "auth.setupLocal": {
    input: z.object({ name: PersonName, clientKind: ClientKind }),
    output: SignedIn,
  },
  "auth.localSignIn": { input: z.object({ clientKind: ClientKind }), output: SignedIn },
  "auth.terminalStart": {
    input: z.object({
      deviceName: z.string().trim().min(1).max(120),
      platform: z.string().trim().min(1).max(40),
    }),
    output: TerminalSignInStart,
  },
  /** An approved request is answered once with the token. */
  "auth.terminalPoll": {
    input: z.object({
      pollToken: z.string().min(16).max(200),
      device: z
        .object({
          name: z.string().trim().max(120).optional(),
          model: z.string().trim().max(80).optional(),
          appVersion: z.string().trim().max(40).optional(),
        })
        .optional(),
    }),
    output: TerminalSignInPoll,
  },
  "auth.terminalRequest": { input: TerminalCode, output: TerminalSignInRequest },
  "auth.terminalDecide": { input: TerminalCode.extend({ approve: z.boolean() }), output: Ok },

  "lock.status": { input: Empty, output: ScreenLockStatus },
  "lock.unlock": {
    input: z.object({ secret: z.string().min(1).max(256) }),
    output: ScreenLockStatus,
  },
  "lock.lock": { input: Empty, output: ScreenLockStatus },
  "lock.set": {
    input: z.object({ lock: NewScreenLock, current: z.string().max(256).optional() }),
    output: ScreenLockStatus,
  },
  "lock.clear": {
    input: z.object({ current: z.string().min(1).max(256) }),
    output: ScreenLockStatus,
  },
  "lock.setAutoLock": { input: z.object({ minutes: AutoLockMinutes }), output: ScreenLockStatus },

  "network.status": { input: Empty, output: NetworkShare },
  "network.set": { input: NetworkShareChange, output: NetworkShare },
  "network.signOutAll": { input: Empty, output: NetworkShare },

  "account.get": { input: Empty, output: UserSummary },
  "account.update": {
    input: z.object({
      name: PersonName.optional(),
      /** The SHA-256 of a stored picture; null removes it. */
      avatar: z.string().nullable().optional(),
    }),
    output: UserSummary,
  },
  "account.changePassword": {
    input: z.object({ current: z.string().max(256), next: Password }),
    output: Ok,
  },
  "account.sessions": { input: Empty, output: z.array(AuthSessionSummary) },
  "account.revokeSession": { input: Id, output: Ok },
  "account.logoutEverywhere": { input: Empty, output: Ok },
  "account.passkeys": { input: Empty, output: z.array(PasskeySummary) },
  "account.removePasskey": { input: Id, output: Ok },
  "account.identities": {
    input: Empty,
    output: z.object({
      connected: z.array(IdentitySummary),
      available: z.array(OidcSignInOption),
    }),
  },
  "account.removeIdentity": { input: Id, output: Ok },
  "account.pairStart": { input: Empty, output: PairStart },
  "account.devices": { input: Empty, output: z.array(DeviceSummary) },
  "account.removeDevice": { input: Id, output: Ok },

  /** The calling connection counts as that device's from then on. */
  "devices.register": {
    input: z.object({
      id: z.guid(),
      name: z.string().min(1).max(120),
      platform: z.string().min(1).max(40),
    }),
    output: DeviceSummary,
  },

  "prefs.get": { input: Empty, output: UserPrefs },
  "prefs.set": { input: z.object({ path: SettingsPath, value: z.unknown() }), output: UserPrefs },
  "prefs.reset": { input: z.object({ path: SettingsPath }), output: UserPrefs },

  "users.list": { input: Empty, output: z.array(UserSummary) },
  "users.create": {
    input: z.object({ username: Username, name: PersonName, role: GivenRole }),
    output: TemporaryPassword.extend({ user: UserSummary }),
  },
  "users.update": {
    input: z.object({
      id: z.string(),
      name: PersonName.optional(),
      role: UserRole.optional(),
      disabled: z.boolean().optional(),
      safeguards: SafeguardsOverride.optional(),
      limits: UserLimits.optional(),
    }),
    output: UserSummary,
  },
  "users.resetPassword": { input: Id, output: TemporaryPassword },
  "users.delete": { input: Id, output: Ok },

  "invites.list": { input: Empty, output: z.array(InviteSummary) },
  /** The code is given in this answer alone. */
  "invites.create": {
    input: z.object({ role: GivenRole }),
    output: z.object({ invite: InviteSummary, code: z.string() }),
  },
  "invites.revoke": { input: Id, output: Ok },

  "audit.list": {
    input: AuditFilter.extend({
      cursor: z.string().max(100).optional(),
      limit: z.int().min(1).max(200).optional(),
    }),
    output: AuditPage,
  },
  "audit.export": { input: AuditFilter, output: AuditExport },

  /** Null on the desktop's own backend, which its app updates. */
  "server.updates": {
    input: z.object({ refresh: z.boolean().optional() }),
    output: ServerUpdateStatus.nullable(),
  },
  "server.update": { input: Empty, output: ServerUpdateStatus },

  "instructions.get": { input: Empty, output: z.object({ content: z.string() }) },
  "instructions.set": { input: z.object({ content: z.string().max(60_000) }), output: Ok },

  "settings.get": { input: Empty, output: SettingsSnapshot },
  "settings.set": {
    input: z.object({
      layer: SettingsLayer.default("global"),
      path: SettingsPath,
      value: z.unknown(),
    }),
    output: Ok,
  },
  "settings.reset": { input: z.object({ layer: SettingsLayer, path: SettingsPath }), output: Ok },

  /** Null on the desktop's own backend, which browsers don't sign in to. */
  "oidc.list": {
    input: Empty,
    output: z
      .object({ redirectBase: z.string(), providers: z.array(OidcProviderSummary) })
      .nullable(),
  },
  "oidc.save": { input: OidcProviderInput, output: OidcProviderSummary },
  "oidc.remove": { input: Id, output: Ok },

  "secrets.list": { input: Empty, output: z.array(SecretSummary) },
  "secrets.set": {
    input: z.object({
      id: z
        .string()
        .max(64)
        .regex(/^[a-z0-9][a-z0-9-]*$/),
      label: z.string().min(1).max(120),
      kind: z.enum(["api_key", "token", "mcp_oauth", "github", "oidc"]),
      value: z.string().min(1).max(10_000),
    }),
    output: SecretSummary,
  },
  "secrets.delete": { input: Id, output: Ok },
} satisfies Procedures;
