import { z } from "zod";
import { INVITE_BASE } from "./build.ts";
import { Mode } from "./settings.ts";

/** A person in a shared session: an account of the host's backend, or a guest's computer by its key. */
export const ParticipantId = z.string().regex(/^(account|peer):[A-Za-z0-9_-]{1,64}$/);
export type ParticipantId = z.infer<typeof ParticipantId>;

export const ParticipantRole = z.enum(["host", "editor", "viewer"]);
export type ParticipantRole = z.infer<typeof ParticipantRole>;

/** Whose models answer a participant. */
export const ModelsChoice = z.enum(["host", "own"]);
export type ModelsChoice = z.infer<typeof ModelsChoice>;

export const Participant = z.object({
  id: ParticipantId,
  kind: z.enum(["account", "peer"]),
  name: z.string().min(1).max(80),
  /** An account's picture as a blob id, a peer's as a small data URL. */
  avatar: z.string().max(90_000).nullable(),
  role: ParticipantRole,
  models: ModelsChoice,
  model: z.string().nullable(),
  /** May answer approval prompts that are meant for the host, unless they only watch. */
  trusted: z.boolean(),
  online: z.boolean(),
  joinedAt: z.number(),
});
export type Participant = z.infer<typeof Participant>;

const coopSettingsFields = {
  shareModels: z.boolean(),
  sharedRequestsPerDay: z.int().positive().nullable(),
  sharedSpendPerDayUsd: z.number().positive().nullable(),
  guestsKeepCopy: z.boolean(),
  allowGuestModels: z.boolean(),
  /** The participant whose model reviews each edit of the agent. */
  navigator: z.string().nullable(),
  /** Who decides on guests' actions on the host's computer. Older hosts leave it out and mean "ask". */
  guestActions: z.enum(["auto", "ask"]).optional(),
};

export const CoopSettings = z.object({
  ...coopSettingsFields,
  navigator: coopSettingsFields.navigator.default(null),
});
export type CoopSettings = z.infer<typeof CoopSettings>;

/** Only what changes. Built without the default, or a change of anything else would end the navigator. */
export const CoopSettingsPatch = z.object(coopSettingsFields).partial();
export type CoopSettingsPatch = z.infer<typeof CoopSettingsPatch>;

export const DEFAULT_COOP_SETTINGS: Readonly<CoopSettings> = {
  shareModels: true,
  sharedRequestsPerDay: 50,
  sharedSpendPerDayUsd: 2,
  guestsKeepCopy: true,
  allowGuestModels: true,
  navigator: null,
  guestActions: "auto",
};

/** A task that one participant started beside the shared conversation, on a branch of its own. */
export const CoopTrack = z.object({
  /** The track's own session, a child of the shared one. */
  id: z.string(),
  title: z.string(),
  participantId: z.string(),
  branch: z.string(),
  status: z.enum(["working", "done", "merged", "closed"]),
  createdAt: z.number(),
});
export type CoopTrack = z.infer<typeof CoopTrack>;

/** A shared session as one viewer sees it. */
export const CoopState = z.object({
  sessionId: z.string(),
  me: ParticipantId,
  role: ParticipantRole,
  participants: z.array(Participant),
  settings: CoopSettings,
  /** Only the host gets it. */
  invite: z.object({ url: z.string(), expiresAt: z.number() }).nullable(),
  knocking: z.array(
    z.object({ id: z.string(), name: z.string(), fingerprint: z.array(z.string()).length(4) }),
  ),
  via: z.enum(["relay", "server"]),
  hostAway: z.boolean(),
  ended: z.boolean(),
  /** What a guest used of the host's models today; null for everybody who doesn't work with them. */
  sharedUse: z.object({ requests: z.number(), spentUsd: z.number() }).nullable(),
  hostModels: z.array(z.object({ ref: z.string(), displayName: z.string() })).optional(),
  lending: z.boolean().optional(),
  invites: z.boolean().optional(),
  /** For the host: guests from other computers can't come back before they get a new link. */
  guestsNeedInvite: z.boolean().optional(),
  /** Older hosts leave it out and are computers. */
  hostedOn: z.enum(["computer", "server"]).optional(),
});
export type CoopState = z.infer<typeof CoopState>;

/** The reactions that people may put on messages, in the order in which they are offered. */
export const REACTIONS = [
  "\u{1F44D}",
  "\u{2764}\u{FE0F}",
  "\u{1F602}",
  "\u{1F389}",
  "\u{1F914}",
  "\u{1F440}",
  "\u{1F525}",
  "\u{1F680}",
] as const;

const ACCOUNT_PREFIX = "account:";
const PEER_PREFIX = "peer:";

export function accountParticipant(userId: string): ParticipantId {
  return ACCOUNT_PREFIX + userId;
}

export function peerParticipant(keyId: string): ParticipantId {
  return PEER_PREFIX + keyId;
}

export function participantUserId(participantId: string): string | null {
  return participantId.startsWith(ACCOUNT_PREFIX)
    ? participantId.slice(ACCOUNT_PREFIX.length)
    : null;
}

/** The key of a guest from another computer. */
export function participantKeyId(participantId: string): string | null {
  return participantId.startsWith(PEER_PREFIX) ? participantId.slice(PEER_PREFIX.length) : null;
}

/** The model that a message asks to answer it: one of the host's, or one of the writer's own. */
export interface AnswerWith {
  source: ModelsChoice;
  ref: string;
}

export function answerWithValue({ source, ref }: AnswerWith): string {
  return `${source}:${ref}`;
}

export function parseAnswerWith(value: string | null): AnswerWith | null {
  const match = /^(host|own):(.+)$/.exec(value ?? "");
  if (!match?.[2]) return null;
  return { source: match[1] === "host" ? "host" : "own", ref: match[2] };
}

/** Begins a guest's own model as the host names it. */
export const PEER_MODEL_PREFIX = "peer-";

export function peerModelRef(keyId: string, modelRef: string): string {
  return `${PEER_MODEL_PREFIX}${keyId}/${modelRef}`;
}

export function parsePeerModelRef(text: string): { keyId: string; ref: string } | null {
  if (!text.startsWith(PEER_MODEL_PREFIX)) return null;
  const slash = text.indexOf("/");
  const keyId = text.slice(PEER_MODEL_PREFIX.length, slash);
  if (slash < 0 || keyId === "") return null;
  return { keyId, ref: text.slice(slash + 1) };
}

/** Begins a connector tool that a guest lends to their turns, as the host's agent sees it. */
export const LENT_TOOL_PREFIX = "coop_";

const LENT_KEY_LENGTH = 8;

export function lentToolName(keyId: string, toolName: string): string {
  return `${LENT_TOOL_PREFIX}${keyId.slice(0, LENT_KEY_LENGTH)}__${toolName}`;
}

export function parseLentToolName(text: string): { key: string; tool: string } | null {
  const match = /^coop_([A-Za-z0-9_-]{8})__(.+)$/.exec(text);
  return match?.[1] && match[2] ? { key: match[1], tool: match[2] } : null;
}

/** The tool's own name when this participant lends it, else null. */
export function lentToolOf(toolName: string, participantId: string): string | null {
  const lent = parseLentToolName(toolName);
  if (!lent || !participantId.startsWith(PEER_PREFIX)) return null;
  const keyId = participantId.slice(PEER_PREFIX.length);
  return keyId.slice(0, LENT_KEY_LENGTH) === lent.key ? lent.tool : null;
}

/** Begins the id of the session that a guest's backend keeps for a session it joined. */
export const COOP_MIRROR_PREFIX = "coop_";

export function isCoopMirror(sessionId: string): boolean {
  return sessionId.startsWith(COOP_MIRROR_PREFIX);
}

/** What an invite link tells before anyone connects. */
export const InviteMeta = z.object({
  hostName: z.string(),
  title: z.string(),
  mode: Mode,
  /** Present exactly when the session runs on a server. */
  on: z.literal("server").optional(),
});
export type InviteMeta = z.infer<typeof InviteMeta>;

export interface InviteFragment {
  roomId: string;
  secret: string;
  meta: InviteMeta | null;
}

export function makeInviteUrl(roomId: string, secret: string, meta: InviteMeta): string {
  const { hostName, title, mode, on } = meta;
  const metaText = b64url.encode(JSON.stringify({ hostName, title, mode, on }));
  return `${INVITE_BASE}#v1.${roomId}.${secret}.${metaText}`;
}

/** The invite in a whole link, in one of the desktop app's own links, or in a pasted bare fragment. */
export function inviteFragment(text: string): string {
  return text.slice(text.indexOf("#") + 1).trim();
}

/** A link stays valid when what it tells about the session can't be read. */
export function parseInviteFragment(text: string): InviteFragment | null {
  const [version, roomId = "", secret = "", metaText = ""] = inviteFragment(text).split(".");
  if (version !== "v1") return null;
  if (!/^[A-Za-z0-9_-]{22}$/.test(roomId) || !/^[A-Za-z0-9_-]{43}$/.test(secret)) return null;
  return { roomId, secret, meta: readInviteMeta(metaText) };
}

function readInviteMeta(metaText: string): InviteMeta | null {
  try {
    const value: unknown = JSON.parse(b64url.decode(metaText));
    const { hostName, title, mode, on } = InviteMeta.extend({ on: z.unknown().optional() }).parse(
      value,
    );
    const meta = { hostName: hostName.slice(0, 80), title: title.slice(0, 200), mode };
    return on === "server" ? { ...meta, on } : meta;
  } catch {
    return null;
  }
}

/** Unpadded base64url of UTF-8 text. Decoding fails on text of another form. */
export const b64url = {
  encode(text: string): string {
    const bytes = Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte));
    return btoa(bytes.join("")).replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "");
  },
  decode(text: string): string {
    // `atob` skips white space, which has no place here.
    if (/\s/.test(text)) throw new Error("White space in base64url text.");
    const binary = atob(text.replaceAll("-", "+").replaceAll("_", "/"));
    return new TextDecoder().decode(Uint8Array.from(binary, (char) => char.charCodeAt(0)));
  },
};
