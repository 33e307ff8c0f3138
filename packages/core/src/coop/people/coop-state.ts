import type { CoopState } from "@velmora/protocol/coop";
import type { CoopParticipant } from "../../agent/ports.ts";
import type { CoopService } from "./coop-service.ts";

/** What only the host's side of the relay knows. */
export interface RelayView {
  /** Whether invite links can be made here. */
  enabled(): boolean;
  invite(sessionId: string): CoopState["invite"];
  knocking(sessionId: string): CoopState["knocking"];
  guestsNeedInvite(sessionId: string): boolean;
}

export interface CoopStateDeps {
  readonly coop: Pick<CoopService, "family" | "list" | "rooms" | "settings" | "sharedUse">;
  readonly relay: RelayView;
  readonly onServer: boolean;
  /** The models that the account may use now. */
  readonly modelsOf: (userId: string) => Promise<NonNullable<CoopState["hostModels"]>>;
}

/** A shared session as one of its people sees it; null when it isn't shared. */
export async function coopState(
  { coop, relay, onServer, modelsOf }: CoopStateDeps,
  sessionId: string,
  viewer: CoopParticipant,
): Promise<CoopState | null> {
  const room = coop.rooms.get(sessionId);
  if (!room) return null;
  const settings = coop.settings(sessionId);
  const isHost = viewer.role === "host";
  const isHere = viewer.kind === "account" && (onServer || room.relayUrl === null);
  const seesModels = !isHost && settings.shareModels;
  const hostId = coop.family.facts(sessionId)?.userId ?? null;
  return {
    sessionId,
    me: viewer.id,
    role: viewer.role,
    participants: coop.list(sessionId),
    settings,
    invite: isHost ? relay.invite(sessionId) : null,
    knocking: isHost ? relay.knocking(sessionId) : [],
    via: isHere ? "server" : "relay",
    hostAway: false,
    ended: false,
    sharedUse: !isHost && viewer.models === "host" ? coop.sharedUse(sessionId, viewer.id) : null,
    ...(seesModels && {
      hostModels: hostId === null ? [] : await modelsOf(hostId).catch(() => []),
    }),
    ...(isHost && { invites: relay.enabled() }),
    ...(isHost && relay.guestsNeedInvite(sessionId) && { guestsNeedInvite: true }),
    hostedOn: onServer ? "server" : "computer",
  };
}
