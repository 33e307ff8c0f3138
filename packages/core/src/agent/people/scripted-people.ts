import { type CoopSettings, DEFAULT_COOP_SETTINGS } from "@velmora/protocol/coop";
import type { CoopParticipant, CoopPort } from "../ports.ts";

/** For tests: somebody in a shared session, of whom only what matters is given. */
export function madeParticipant(given: Partial<CoopParticipant> & { readonly id: string }) {
  const [kind, key = ""] = given.id.split(":");
  const isPeer = kind === "peer";
  return {
    kind: isPeer ? "peer" : "account",
    userId: isPeer ? null : key,
    peerKey: isPeer ? key : null,
    role: "editor",
    models: "host",
    model: null,
    trusted: false,
    name: key,
    ...given,
  } satisfies CoopParticipant;
}

/** For tests: one session that these people share, with all that it starts. */
export function scriptedCoop(
  people: readonly CoopParticipant[],
  settings: Partial<CoopSettings> = {},
): CoopPort & { readonly people: CoopParticipant[]; rootId: string } {
  const coop = {
    people: [...people],
    rootId: "",
    isShared: () => true,
    rootOf: () => coop.rootId,
    participant: (_sessionId: string, id: string) =>
      coop.people.find((each) => each.id === id) ?? null,
    list: () => coop.people.map((each) => ({ ...each, avatar: null, online: true, joinedAt: 0 })),
    settings: () => ({ ...DEFAULT_COOP_SETTINGS, ...settings }),
    sharedCapReached: () => null,
  };
  return coop;
}
