/*
 * Builds the calls through which a guest on another computer reads and takes part in one shared
 * session. The session id comes from the guest's link and not from the call, so a guest can't name
 * another session. Calls that read mostly ask the link for present(), and those that write for
 * takingPart(), which also gives the participant in whose name the chat acts. Messages then pass
 * through one shared check of their size and files before they reach the chat. The link also keeps
 * what the guest follows, which the subscribe calls change.
 */
import {
  answerWithValue,
  type ModelsChoice,
  parseAnswerWith,
  peerModelRef,
} from "@velmora/protocol/coop";
import type { Part } from "@velmora/protocol/messages";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { GuestHandlers, GuestLink } from "../../coop/host/guest-link.ts";
import type { SharedRoom } from "../../coop/host/shared-room.ts";
import { base64Bytes } from "../../files/base64-bytes.ts";
import { toBase64 } from "../../files/to-base64.ts";
import { messageOf } from "../../message-of.ts";
import { sessionUsage } from "../../usage/session-usage.ts";
import type { Services } from "../services.ts";
import { blobsIn } from "../sessions/message-checks.ts";
import { writtenParts } from "../sessions/written-parts.ts";
import { sharedDiff } from "./shared-diff.ts";
import { chooseModels, navigate, seenBy } from "./take-part.ts";

/** As JSON. */
const MAX_MESSAGE_CHARS = 1_000_000;
const NOT_WAITING = "This question was already answered or the response stopped.";

/**
 * What a guest on another computer may call. Each call asks the link first who they are now: the host
 * may have changed their role, or removed them, since the last one.
 */
export function guestHandlers(
  services: Services,
  guest: GuestLink,
  room: SharedRoom,
): GuestHandlers {
  const { chat, coop, coopTracks, artifacts, blobs, blobAccess, files, database } = services;
  const { sessionId, keyId } = guest;

  /** A guest's own models are named here together with their computer. */
  const ownModel = (models: ModelsChoice, ref: string) =>
    models === "own" ? peerModelRef(keyId, ref) : ref;
  // A value that doesn't parse as an answerer goes on unchanged. In one that does, only the ref of
  // a guest's own model is rewritten, and the value is put together again.
  const answerer = (value: string) => {
    const asked = parseAnswerWith(value);
    if (!asked) return value;
    return answerWithValue({ ...asked, ref: ownModel(asked.source, asked.ref) });
  };
  // Gives an empty object when nothing was chosen, so that spreading it leaves the option out
  // instead of setting it to undefined.
  const asking = (answerWith: string | undefined) =>
    answerWith === undefined ? {} : { answerWith: answerer(answerWith) };

  // Gives back the parts that may go to the chat, or throws. The length is checked first, so an
  // overlong message is refused before its parts are gone through. It is that of the JSON, with
  // its keys, quotes and escapes, so the text that fits is somewhat shorter than the limit.
  const checked = (parts: readonly Part[]) => {
    if (JSON.stringify(parts).length > MAX_MESSAGE_CHARS) {
      const refusal = "That message is too long: attach long text as a file instead.";
      throw appError("invalid_request", refusal);
    }
    const written = writtenParts(parts);
    // Knowing a file's hash is not enough: it must belong to this session, or a guest could
    // attach, and so read, a file from elsewhere.
    for (const blob of blobsIn(written)) {
      if (typeof blob !== "string" || !blobAccess.inSession(sessionId, blob)) {
        throw appError("forbidden", "Attach files through the session.");
      }
    }
    return written;
  };

  return {
    "coop.hello": (hello) => room.hello(guest, hello),

    "coop.state": () => {
      const by = guest.present();
      // A guest who has been given a farewell gets null in place of the state.
      return guest.farewell ? null : seenBy(services, sessionId, by);
    },

    // Marked before the snapshot is taken, so that no event falls between the two.
    "coop.subscribe": () => {
      guest.present();
      guest.subscribed = true;
      return chat.snapshot(sessionId);
    },
    "coop.unsubscribe": () => {
      guest.subscribed = false;
      return { ok: true };
    },
    "coop.subscribeChild": ({ sessionId: childId }) => {
      guest.present();
      // The child's id comes from the guest, so it is checked against this session before anything
      // is followed or read. Without this, any session could be opened by its id.
      if (!coop.family.isOpenChild(sessionId, childId)) {
        throw appError("not_found", "That isn’t part of this session.");
      }
      guest.children.add(childId);
      return chat.snapshot(childId);
    },
    "coop.unsubscribeChild": ({ sessionId: childId }) => {
      guest.children.delete(childId);
      return { ok: true };
    },

    "coop.models": ({ models, model }) => {
      // Null stays null. The guest's own ref gets their computer's key, so that it can't be taken
      // for a model of the host with the same ref.
      const choice = { models, model: model === null ? null : ownModel(models, model) };
      return chooseModels(services, sessionId, guest.present(), choice);
    },
    "coop.typing": () => {
      coop.typing(sessionId, guest.takingPart().id);
      return { ok: true };
    },
    "coop.navigate": ({ on }) => navigate(services, sessionId, guest.takingPart(), on),
    "coop.leave": async () => {
      // Only a guest who is in has a place to give up. One at another stage still leaves the room,
      // but the chat has nothing to forget of them.
      const left = guest.stage === "in" ? coop.remove(sessionId, guest.participantId) : null;
      room.left(guest);
      if (left) await chat.forgetParticipant(sessionId, left.id);
      return { ok: true };
    },

    "coop.track": ({ task }) => coopTracks.start(sessionId, task, guest.takingPart()),
    "coop.tracks": () => {
      guest.present();
      return coopTracks.list(sessionId);
    },
    "coop.trackDiff": ({ trackId }) => {
      guest.present();
      return coopTracks.diff(sessionId, trackId);
    },

    "chat.send": async ({ parts, parentId, answerWith }) => {
      const by = guest.takingPart();
      const written = checked(parts);
      const userMessageId = await chat.send(sessionId, written, parentId, by, asking(answerWith));
      return { userMessageId };
    },
    "chat.queue": ({ parts, joinTurn = false, answerWith }) => {
      // The role is asked for before the parts are checked, so somebody who may not write is
      // refused without their message being serialized.
      const by = guest.takingPart();
      const written = checked(parts);
      const options = { joinTurn, ...asking(answerWith) };
      return chat.queue(sessionId, written, by, options);
    },
    "chat.edit": async ({ messageId, parts }) => {
      const by = guest.takingPart();
      const written = checked(parts);
      const userMessageId = await chat.edit(sessionId, messageId, written, by);
      return { userMessageId };
    },
    "chat.secondOpinion": async ({ messageId, model }) => {
      const by = guest.takingPart();
      await chat.secondOpinion(sessionId, messageId, answerer(model), by);
      return { ok: true };
    },
    "chat.react": async ({ messageId, emoji, on }) => {
      const by = guest.active();
      await chat.react(sessionId, messageId, emoji, on, by);
      return { ok: true };
    },
    "chat.unqueue": async ({ id }) => {
      const by = guest.takingPart();
      return { parts: await chat.unqueue(sessionId, id, by) };
    },
    "chat.sendNow": async ({ id }) => {
      const by = guest.takingPart();
      await chat.sendNow(sessionId, id, by);
      return { ok: true };
    },
    "chat.stop": async () => {
      await chat.stop(sessionId, guest.takingPart());
      return { ok: true };
    },
    "chat.retry": async ({ messageId }) => {
      await chat.retry(sessionId, messageId, guest.takingPart());
      return { ok: true };
    },
    "chat.continue": async () => {
      await chat.continue(sessionId, guest.takingPart());
      return { ok: true };
    },

    "chat.respond": async ({ interactionId, answer }) => {
      const by = guest.present();
      // Two refusals are kept apart: this person may not answer, or there is nothing left to
      // answer. When two people who may answer do so at nearly the same time, the later one gets
      // the second.
      if (!(await chat.mayRespond(sessionId, interactionId, by))) {
        throw appError("forbidden", "This one is for someone else to answer.");
      }
      if (!chat.respond(sessionId, interactionId, answer, by)) {
        throw appError("not_waiting", NOT_WAITING);
      }
      return { ok: true };
    },
    "chat.changePreview": async ({ interactionId }) => {
      guest.present();
      const preview = await chat.changePreview(sessionId, interactionId);
      if (!preview) throw appError("not_waiting", NOT_WAITING);
      return preview;
    },
    "chat.editPreview": async ({ callId }) => {
      guest.present();
      const preview = await chat.editPreview(sessionId, callId);
      if (!preview) throw appError("not_found", "That edit is not in this conversation.");
      return preview;
    },

    "chat.contextBreakdown": async () => {
      guest.present();
      const context = await chat.contextUsage(sessionId);
      return { context, usage: sessionUsage(database, sessionId) };
    },
    "session.diff": ({ path = null }) => {
      guest.present();
      return sharedDiff(services, sessionId, path);
    },
    "artifacts.list": () => {
      guest.present();
      return artifacts.list(sessionId);
    },
    "tasks.output": ({ taskId, since }) => {
      guest.present();
      return chat.tasks.output(sessionId, taskId, since).catch((error) => {
        throw appError("not_found", messageOf(error));
      });
    },

    "blob.get": async ({ sha256 }) => {
      guest.present();
      // A file outside the session and one that doesn't exist get the same answer, so a guest
      // can't find out which files the host has.
      const facts = blobAccess.inSession(sessionId, sha256) ? blobs.info(sha256) : undefined;
      if (!facts) throw appError("not_found", "That file isn’t part of this session.");
      return { mime: facts.mime, dataBase64: await toBase64(await blobs.read(sha256)) };
    },
    "files.upload": ({ name, mime, dataBase64 }) => {
      guest.takingPart();
      // Counted from the text before it is decoded, so an upload refused here costs no decoding.
      // Four characters carry three bytes: 8 characters count as 6. Padding may make the count up
      // to two bytes too high.
      room.uploads.take(guest.participantId, Math.floor((dataBase64.length * 3) / 4));
      const bytes = base64Bytes(dataBase64);
      // The file is stored under the account that the session's facts name, not under the guest.
      const userId = coop.family.facts(sessionId)?.userId;
      return files.upload({ name, mime, bytes, kind: "upload", userId, sessionId });
    },
  };
}
