import { z } from "zod";
import { DeviceLending } from "./device-lending.ts";
import { UserLimits } from "./limits.ts";
import { type SafeguardsSettings, SignupPolicy } from "./settings.ts";

/** A `pending` account waits for an admin's approval and can't sign in. */
export const UserRole = z.enum(["admin", "user", "pending"]);
export type UserRole = z.infer<typeof UserRole>;

export const Username = z
  .string()
  .trim()
  .toLowerCase()
  .regex(
    /^[a-z0-9][a-z0-9._-]{1,31}$/,
    "2–32 characters: letters, digits, dot, dash or underscore",
  );
export type Username = z.infer<typeof Username>;

/** A password being set. Signing in takes any text, so that older passwords keep working. */
export const Password = z.string().min(8, "At least 8 characters").max(256);
export type Password = z.infer<typeof Password>;

/** An admin's choice for one account: as the system setting says, or always on or off. */
export const SafeguardsOverride = z.enum(["inherit", "on", "off"]);
export type SafeguardsOverride = z.infer<typeof SafeguardsOverride>;

export const UserSummary = z.object({
  id: z.string(),
  username: z.string(),
  name: z.string(),
  role: UserRole,
  /** The blob of the profile photo. */
  avatar: z.string().nullable(),
  /** Signed in with a temporary password from an admin. */
  mustChangePassword: z.boolean(),
  hasPassword: z.boolean(),
  disabled: z.boolean(),
  safeguards: SafeguardsOverride,
  /** Only with limits of the person's own in place of the system's. */
  limits: UserLimits.optional(),
  createdAt: z.number(),
  lastActiveAt: z.number().nullable(),
});
export type UserSummary = z.infer<typeof UserSummary>;

/** The kind of client that a sign-in is for. */
export const ClientKind = z.enum(["web", "desktop", "cli", "mobile", "extension"]);
export type ClientKind = z.infer<typeof ClientKind>;

/** One sign-in of a person. */
export const AuthSessionSummary = z.object({
  id: z.string(),
  clientKind: ClientKind,
  userAgent: z.string(),
  /** Empty for a sign-in that didn't come over the network. */
  ip: z.string(),
  createdAt: z.number(),
  lastSeenAt: z.number(),
  /** The sign-in of the connection that asks. */
  current: z.boolean(),
});
export type AuthSessionSummary = z.infer<typeof AuthSessionSummary>;

/** A computer that runs the desktop app for the person. */
export const DeviceSummary = z.object({
  id: z.string(),
  name: z.string(),
  platform: z.string(),
  createdAt: z.number(),
  lastSeenAt: z.number(),
  /** The device that the asking connection comes from. */
  current: z.boolean(),
  online: z.boolean(),
  /** Like `lending`, present while the device's link is up. */
  services: z.array(z.string()).optional(),
  lending: DeviceLending.optional(),
});
export type DeviceSummary = z.infer<typeof DeviceSummary>;

export const PasskeySummary = z.object({
  id: z.string(),
  name: z.string(),
  createdAt: z.number(),
  lastUsedAt: z.number().nullable(),
});
export type PasskeySummary = z.infer<typeof PasskeySummary>;

/** An identity provider on the sign-in page. */
export const OidcSignInOption = z.object({
  id: z.string(),
  name: z.string(),
});
export type OidcSignInOption = z.infer<typeof OidcSignInOption>;

/** How a client signs in here; anyone may ask. */
export const AuthStatus = z.object({
  /** No account exists yet; the first one becomes an admin. */
  setupRequired: z.boolean(),
  signup: SignupPolicy,
  user: UserSummary.nullable(),
  /** The desktop app's own backend, reached from its own windows: nobody signs in. */
  local: z.boolean(),
  oidc: z.array(OidcSignInOption),
  /** A shared desktop: its one person signs in with the share password and nothing else. */
  passwordOnly: z.boolean().optional(),
});
export type AuthStatus = z.infer<typeof AuthStatus>;

/**
 * The content safeguards of one person, or null when there are none: their own choice goes before
 * the system's switch, and the system says what they cover.
 */
export function effectiveSafeguards(
  system: SafeguardsSettings,
  person: SafeguardsOverride,
): { categories: string[]; younger: boolean } | null {
  const on = person === "on" || (person === "inherit" && system.enabled);
  if (!on) return null;
  const categories = Object.entries(system.categories)
    .filter(([, covered]) => covered)
    .map(([category]) => category);
  const younger = system.profile === "younger";
  return categories.length > 0 || younger ? { categories, younger } : null;
}

/** What unlocks the app lock. */
export const ScreenLockKind = z.enum(["pin", "password"]);
export type ScreenLockKind = z.infer<typeof ScreenLockKind>;

export const LOCK_PIN_RE = /^[0-9]{4,8}$/;
export const LOCK_PASSWORD_MIN = 6;

export const NewScreenLock = z
  .object({
    kind: ScreenLockKind,
    secret: z.string().max(256),
  })
  .refine((lock) => lock.kind !== "pin" || LOCK_PIN_RE.test(lock.secret), {
    path: ["secret"],
    error: "Use 4 to 8 digits.",
  })
  .refine((lock) => lock.kind !== "password" || lock.secret.length >= LOCK_PASSWORD_MIN, {
    path: ["secret"],
    error: `At least ${LOCK_PASSWORD_MIN} characters.`,
  });
export type NewScreenLock = z.infer<typeof NewScreenLock>;

/** Minutes without input after which the app locks; 0 is never. */
export const AutoLockMinutes = z.literal([0, 5, 15, 30, 60]);
export type AutoLockMinutes = z.infer<typeof AutoLockMinutes>;

export const ScreenLockStatus = z.object({
  enabled: z.boolean(),
  kind: ScreenLockKind.nullable(),
  autoLockMinutes: AutoLockMinutes,
  locked: z.boolean(),
  /** After repeated wrong attempts: when the next one is taken. */
  retryAt: z.number().nullable(),
});
export type ScreenLockStatus = z.infer<typeof ScreenLockStatus>;

export const SharePort = z.int().min(1024).max(65535);
export type SharePort = z.infer<typeof SharePort>;

/** The desktop app's own backend, shared on the local network. */
export const NetworkShare = z.object({
  /** Switched on by the person; `listening` says whether it runs, and `error` why not. */
  enabled: z.boolean(),
  port: SharePort,
  listening: z.boolean(),
  error: z.string().nullable(),
  /** What other devices open, the most useful first. */
  addresses: z.array(z.string()),
  username: z.string(),
  passwordSet: z.boolean(),
  /** How many sign-ins from the network are still valid. */
  signedIn: z.int(),
});
export type NetworkShare = z.infer<typeof NetworkShare>;

export const NetworkShareChange = z.object({
  enabled: z.boolean(),
  port: SharePort.optional(),
  /** Needed to switch sharing on for the first time. A new one signs every network device out. */
  password: Password.optional(),
});
export type NetworkShareChange = z.infer<typeof NetworkShareChange>;
