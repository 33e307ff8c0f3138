import { z } from "zod";
import { AbsoluteUrl } from "./absolute-url.ts";
import { OidcSignInOption, UserSummary } from "./accounts.ts";
import { APP } from "./app.ts";

/** Crockford's Base32: no I, L, O and U, which people misread or which spell words. */
export const INVITE_CODE_ALPHABET = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";
export const INVITE_CODE_LENGTH = 16;
export const TERMINAL_CODE_LENGTH = 8;

/** The invite code as stored, from what a person typed; null when it is none. */
export function normalizeInviteCode(typed: string): string | null {
  return normalizeCode(typed, INVITE_CODE_LENGTH);
}

export function normalizeTerminalCode(typed: string): string | null {
  return normalizeCode(typed, TERMINAL_CODE_LENGTH);
}

function normalizeCode(typed: string, length: number): string | null {
  const code = typed
    .toUpperCase()
    .replace(/[\s\u2010-\u2015-]+/g, "")
    .replaceAll("O", "0")
    .replace(/[IL]/g, "1");
  const valid = code.length === length && [...code].every((c) => INVITE_CODE_ALPHABET.includes(c));
  return valid ? code : null;
}

/** Invite and terminal codes are shown in groups of four. */
export function formatInviteCode(code: string): string {
  return code.replace(/.{4}(?=.)/gs, "$&-");
}

/** An invite as admins see it. */
export const InviteSummary = z.object({
  id: z.string(),
  role: z.enum(["admin", "user"]),
  /** The code's last four symbols; null for invites from before there were codes. */
  hint: z.string().nullable(),
  createdAt: z.number(),
  expiresAt: z.number(),
  usedAt: z.number().nullable(),
  /** The account made with it. */
  usedBy: z.string().nullable(),
});
export type InviteSummary = z.infer<typeof InviteSummary>;

/** What a terminal gets when it asks to be signed in. */
export const TerminalSignInStart = z.object({
  /** Shown on both sides, so that the person can compare. */
  code: z.string(),
  /** Known to the terminal alone: whoever polls with it gets the sign-in. */
  pollToken: z.string(),
  verifyUrl: z.string(),
  /** The same page with the code filled in. */
  verifyUrlComplete: z.string(),
  expiresAt: z.number(),
  /** Seconds between two polls. */
  interval: z.number(),
});
export type TerminalSignInStart = z.infer<typeof TerminalSignInStart>;

export const TerminalSignInPoll = z.discriminatedUnion("state", [
  z.object({ state: z.literal("pending") }),
  z.object({ state: z.literal("denied") }),
  /** Also for a token that was already redeemed or never existed. */
  z.object({ state: z.literal("expired") }),
  /** Given once. */
  z.object({ state: z.literal("approved"), token: z.string(), user: UserSummary }),
]);
export type TerminalSignInPoll = z.infer<typeof TerminalSignInPoll>;

/** A terminal's request as the person who may approve it sees it. */
export const TerminalSignInRequest = z.object({
  code: z.string(),
  deviceName: z.string(),
  platform: z.string(),
  /** Empty when the request didn't come over the network. */
  ip: z.string(),
  createdAt: z.number(),
  expiresAt: z.number(),
});
export type TerminalSignInRequest = z.infer<typeof TerminalSignInRequest>;

/** How long a phone can redeem its QR code. */
export const PAIR_REQUEST_TTL_MS = 300_000;

export const PairStart = z.object({
  /** Whoever redeems it first is signed in as the person. */
  pollToken: z.string(),
  /** Where a phone may reach this server, the best first. */
  addresses: z.array(z.string()).min(1),
  expiresAt: z.number(),
});
export type PairStart = z.infer<typeof PairStart>;

/** The link in the QR code. */
export function pairUrl(addresses: readonly string[], pollToken: string): string {
  const query = new URLSearchParams({ token: pollToken });
  for (const address of addresses) query.append("server", address);
  return `${APP.scheme}://pair?${query}`;
}

/** The server's single sign-on routes lie under it: `/<provider id>/start` and `…/callback`. */
export const OIDC_PATH = "/api/auth/oidc";

/** What happens to someone whom the provider knows and no account here does. */
export const OidcNewAccounts = z.enum(["none", "pending", "user"]);
export type OidcNewAccounts = z.infer<typeof OidcNewAccounts>;

/** An identity provider as admins see it. */
export const OidcProviderSummary = OidcSignInOption.extend({
  issuer: z.string(),
  clientId: z.string(),
  /** Masked; null when none is stored. */
  secret: z.string().nullable(),
  newAccounts: OidcNewAccounts,
  /** How many accounts sign in with it. */
  people: z.number(),
});
export type OidcProviderSummary = z.infer<typeof OidcProviderSummary>;

export const OidcProviderInput = z.object({
  /** Absent for a new provider, which gets `oidcProviderId(name)`. */
  id: z.string().max(40).optional(),
  name: z.string().trim().min(1).max(60),
  issuer: z.string().trim().max(2048).pipe(AbsoluteUrl),
  clientId: z.string().trim().min(1).max(512),
  /** Absent keeps the stored secret, an empty text removes it. */
  clientSecret: z.string().max(4096).optional(),
  newAccounts: OidcNewAccounts,
});
export type OidcProviderInput = z.infer<typeof OidcProviderInput>;

/** The id that a provider of this name gets: plain letters and digits, joined by dashes. */
export function oidcProviderId(name: string): string {
  const id = name
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, 40)
    .replace(/-$/, "");
  return id || "sso";
}

/** A person's link to an identity provider. */
export const IdentitySummary = z.object({
  id: z.string(),
  providerId: z.string(),
  provider: z.string(),
  /** Who the person is there: an e-mail address or a username. */
  label: z.string(),
  createdAt: z.number(),
  lastUsedAt: z.number().nullable(),
});
export type IdentitySummary = z.infer<typeof IdentitySummary>;
