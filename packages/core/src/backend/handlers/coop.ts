/*
 * Answers the calls for working on a conversation together: starting, inviting, changing who takes
 * part, leaving and ending. Nearly every call begins by finding the caller's place in the session,
 * and that place decides what they may do. Changes to the session or to other people need the
 * host, while models and leaving are for guests. On a server the session is started in place and
 * accounts can be added directly; elsewhere coopHost opens it and people come by invite. Many
 * changes answer with the new state as the caller sees it.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { CoopParticipant } from "../../agent/ports.ts";
import { endCoop, keepCopyIfPossible } from "../coop/end-coop.ts";
import { forgetParticipant } from "../coop/forget-participant.ts";
import { chooseModels, navigate, seenBy, stateAfter } from "../coop/take-part.ts";
import { me } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";

/**
 * The host isn't counted: three guests and the host make the four people that the refusal speaks
 * of.
 */
const MAX_GUESTS = 3;

/** Working on conversations together. */
export const coopHandlers: HandlerFamily = (services) => {
  const { platform, coop, coopHost, coopGateway, sessionAccess } = services;
  const onServer = platform.surface === "web";

  // Returns the caller's place, so that a handler can compare ids with it or build the answer from
  // it without a second lookup.
  const hostOf = async (sessionId: string, context: CallContext, procedure: string) => {
    const by = await sessionAccess.placeFor(sessionId, context, procedure);
    if (by.role !== "host") throw appError("forbidden", "Only the host can do that.");
    return by;
  };

  /** Only a conversation itself is shared; what it started goes with it. */
  const hostOfWhole = async (sessionId: string, context: CallContext, procedure: string) => {
    const by = await hostOf(sessionId, context, procedure);
    // A conversation that another one started has a different root, so sharing it by itself is
    // refused even for its host.
    if (coop.rootOf(sessionId) === sessionId) return by;
    throw appError("invalid_request", "Share the conversation itself.");
  };

  return {
    "coop.state": async ({ sessionId }, context) => {
      const by = await sessionAccess.placeFor(sessionId, context, "coop.state");
      return seenBy(services, sessionId, by);
    },

    "coop.start": async ({ sessionId }, context) => {
      const by = await hostOfWhole(sessionId, context, "coop.start");
      // Only the desktop side has something to wait for: coopHost.open must finish before the
      // state is read.
      if (onServer) coop.start(sessionId);
      else await coopHost.open(sessionId);
      return stateAfter(services, sessionId, by);
    },

    "coop.invite": async ({ sessionId }, context) => {
      await hostOfWhole(sessionId, context, "coop.invite");
      // On a server an invite starts co-op by itself, so coop.start needn't have been called
      // before.
      if (onServer) coop.start(sessionId);
      return coopHost.makeInvite(sessionId);
    },

    "coop.directory": (_input, context) => teammates(services, me(context).id),

    "coop.add": async ({ sessionId, userIds, role }, context) => {
      const by = await hostOfWhole(sessionId, context, "coop.add");
      if (!onServer) throw appError("unsupported", "Send an invite link to bring someone in.");
      // The same list as coop.directory gives, so the caller, pending accounts and disabled ones
      // can't be added by sending their ids.
      const known = new Set(teammates(services, me(context).id).map(({ userId }) => userId));
      // With two already listed, one more makes 3 and passes, while two more make 4 and are
      // refused. The ids are counted as sent.
      if (coop.participants.list(sessionId).length + userIds.length > MAX_GUESTS) {
        throw appError("invalid_request", "A co-op session has room for four people in all.");
      }
      if (!userIds.every((userId) => known.has(userId))) {
        throw appError("not_found", "That person isn’t on this server.");
      }
      // All checks come before this, so a refused request neither starts co-op nor adds some of
      // the people.
      coop.start(sessionId);
      for (const userId of userIds) coop.addAccount(sessionId, userId, role);
      return stateAfter(services, sessionId, by);
    },

    "coop.admit": async ({ sessionId, knockId, allow }, context) => {
      await hostOf(sessionId, context, "coop.admit");
      await coopHost.admit(sessionId, knockId, allow);
      return { ok: true };
    },

    "coop.settings": async ({ sessionId, settings }, context) => {
      const by = await hostOf(sessionId, context, "coop.settings");
      // Only turning it on is refused here; each person does that with coop.navigate. Settings
      // with it off or left out go through.
      if (settings.navigator) {
        const refusal = "Each person turns the navigator on for themselves.";
        throw appError("invalid_request", refusal);
      }
      coop.changeSettings(sessionId, settings);
      return stateAfter(services, sessionId, by);
    },

    "coop.participant": async ({ sessionId, participantId, role, trusted }, context) => {
      const by = await hostOf(sessionId, context, "coop.participant");
      // The caller is the host at this point, so their own id means the host's part.
      if (participantId === by.id) {
        throw appError("invalid_request", "The host’s part doesn’t change.");
      }
      if (!coop.participant(sessionId, participantId)) {
        throw appError("not_found", "They’re no longer in this session.");
      }
      // Compared with undefined and not just tested, because trusted can be false, which is a
      // change of its own. What is left out stays as it is.
      if (role !== undefined) coop.setRole(sessionId, participantId, role);
      if (trusted !== undefined) coop.setTrusted(sessionId, participantId, trusted);
      return stateAfter(services, sessionId, by);
    },

    "coop.remove": async ({ sessionId, participantId }, context) => {
      const by = await hostOf(sessionId, context, "coop.remove");
      if (participantId === by.id) throw appError("invalid_request", "End co-op instead.");
      // Removing someone who has already gone gives nothing to clean up, and the call still
      // succeeds.
      const removed = coop.remove(sessionId, participantId);
      if (removed) await forgetParticipant(services, sessionId, removed);
      return { ok: true };
    },

    "coop.models": async ({ sessionId, ...choice }, context) => {
      const by = await sessionAccess.placeFor(sessionId, context, "coop.models");
      // Guests choose their own models here; the host is turned away before anything is saved.
      refuseHost(by, "The host answers with the session’s own model: choose it in the model menu.");
      return chooseModels(services, sessionId, by, choice);
    },

    "coop.typing": async ({ sessionId }, context) => {
      const by = await sessionAccess.placeFor(sessionId, context, "coop.typing");
      coop.typing(sessionId, by.id);
      return { ok: true };
    },

    "coop.navigate": async ({ sessionId, on }, context) => {
      const by = await sessionAccess.placeFor(sessionId, context, "coop.navigate");
      return navigate(services, sessionId, by, on);
    },

    /** People's own connectors serve their turns here anyway. */
    "coop.lend": async ({ sessionId }, context) => {
      // Nothing is stored, but the caller still has to have a place in the session.
      await sessionAccess.placeFor(sessionId, context, "coop.lend");
      return { ok: true };
    },

    "coop.leave": async ({ sessionId }, context) => {
      const by = await sessionAccess.placeFor(sessionId, context, "coop.leave");
      refuseHost(by, "The host ends co-op instead of leaving.");
      // The copy is made before the removal, while the caller still has a part in the session. It
      // is filed under their account id, whereas the removal goes by their participant id.
      if (coop.settings(sessionId).guestsKeepCopy) {
        await keepCopyIfPossible(services, sessionId, me(context).id);
      }
      const left = coop.remove(sessionId, by.id);
      if (left) await forgetParticipant(services, sessionId, left);
      return { ok: true };
    },

    "coop.end": async ({ sessionId }, context) => {
      await hostOf(sessionId, context, "coop.end");
      await endCoop(services, sessionId);
      return { ok: true };
    },

    "coop.join": ({ invite, models }, context) =>
      coopGateway.join(me(context).id, invite, models, context.signal),
  };
};

/** Whom the caller may add to a session. */
function teammates({ platform, accounts }: Services, caller: string) {
  // Off a server there are no other accounts to offer. On one, the caller and accounts that are
  // pending or disabled are left out.
  if (platform.surface === "desktop") return [];
  return accounts
    .list()
    .filter(({ id, role, disabled }) => id !== caller && role !== "pending" && !disabled)
    .map(({ id, name, avatar }) => ({ userId: id, name, avatar }));
}

/**
 * Throws for the host and does nothing for anyone else, so it must stand before the first change
 * in a handler.
 */
function refuseHost({ role }: CoopParticipant, refusal: string): void {
  if (role === "host") throw appError("invalid_request", refusal);
}
