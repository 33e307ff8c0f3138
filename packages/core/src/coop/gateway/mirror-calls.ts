/*
 * Answers the calls that windows make on a joined session, either from what is known here or by
 * asking the host. One table covers the session itself and a smaller one the conversations below
 * it; `run` looks the procedure up and refuses what its table lacks. Handlers pick out the fields
 * the host needs and leave out the session id, which is this side's own. The mirror is the shared
 * state: the handlers update it, and the listener on the host's events reads and changes it too.
 */
import type { CoopState } from "@velmora/protocol/coop";
import type { SessionSnapshot } from "@velmora/protocol/domain";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import {
  appError,
  type CallResult,
  type HandlerInput,
  type ProcedureName,
} from "@velmora/protocol/rpc/jsonrpc";
import { FileRef } from "@velmora/protocol/workspaces";
import { EventOrder } from "./event-order.ts";
import type { Mirror } from "./mirror.ts";

/** What the calls on a mirror need besides the mirror. */
export interface MirrorOperations {
  /** Changes how the session stands in the person's own sidebar. */
  updateView(mirror: Mirror, change: HandlerInput<AppContract, "sessions.update">): Promise<void>;
  leave(mirror: Mirror): Promise<void>;
  forget(mirror: Mirror): Promise<void>;
  choseModels(mirror: Mirror): Promise<void>;
  snapshotCame(mirror: Mirror, snapshot: SessionSnapshot): void;
}

/**
 * Handlers take the operations out of this object and call them bare, so an operation can't rely
 * on `this`.
 */
export interface MirrorCall extends MirrorOperations {
  readonly mirror: Mirror;
  /** Another window still has the session open. */
  readonly isWatchedElsewhere: boolean;
}

/**
 * Entries are optional, and one that is left out is refused when called. Inputs and results have
 * the app contract's types, so a window gets the same shapes as for any other session.
 */
type Calls<Context> = {
  readonly [Name in ProcedureName<AppContract>]?: (
    call: Context,
    input: HandlerInput<AppContract, Name>,
  ) => Promise<CallResult<AppContract, Name>>;
};

/** What people can do with a session that they joined. The rest is refused. */
const mirrorCalls: Calls<MirrorCall> = {
  "sessions.subscribe": async ({ mirror, snapshotCame }) => {
    // Set before the host is looked for, so the session counts as watched even when only an
    // offline snapshot can be given.
    mirror.watched = true;
    const host = mirror.reachable;
    if (!host) return mirror.offlineSnapshot();
    // Comes before the request because events may arrive while the host is still answering it.
    mirror.events.interrupted();
    const snapshot = await host.call("coop.subscribe", {});
    snapshotCame(mirror, snapshot);
    return mirror.shown(snapshot);
  },
  "sessions.unsubscribe": async (call) => {
    letGo(call);
    return { ok: true };
  },
  "sessions.leave": async (call) => {
    letGo(call);
    return { deleted: false };
  },
  "sessions.markSeen": async ({ mirror, updateView }) => {
    // A session without the mark is left alone, which saves a needless change each time it is
    // looked at.
    if (mirror.membership.finishedUnseenAt !== null) {
      await updateView(mirror, { id: mirror.id, unread: false });
    }
    return { ok: true };
  },
  "sessions.update": async ({ mirror, updateView }, change) => {
    await updateView(mirror, change);
    return mirror.summary();
  },
  "sessions.delete": async ({ mirror, forget }) => {
    await forget(mirror);
    return { ok: true };
  },

  "coop.state": async ({ mirror }) => {
    const { state, ended, connected, reachable } = mirror;
    if (!reachable) {
      // Without the host, the last known state is shown with a note of why it is old. An ended
      // session carries `ended`; one that is merely cut off has `connected` false and so gets
      // `hostAway: true`. If no state ever came, the answer is empty too.
      const known = state && { ...state, ...(ended ? { ended } : { hostAway: !connected }) };
      return known && mirror.stateHere(known);
    }
    const fresh = await reachable.call("coop.state", {});
    // An empty answer is passed on as it is, and the state kept on the mirror stays.
    return fresh && stateCame(mirror, fresh);
  },
  "coop.models": async ({ mirror, choseModels }, { models, model }) => {
    // The host goes first: if it refuses, the call throws here and the choice on this side remains
    // what it was.
    const state = await mirror.host().call("coop.models", { models, model });
    mirror.lending.chose(models, model);
    await choseModels(mirror);
    return stateCame(mirror, state);
  },
  "coop.navigate": async ({ mirror }, { on }) =>
    stateCame(mirror, await mirror.host().call("coop.navigate", { on })),
  // Nothing goes to the host: it asks what is lent at each of the person's turns.
  "coop.lend": async ({ mirror }, { lend }) => {
    mirror.lending.connectors = lend;
    return { ok: true };
  },
  "coop.typing": ({ mirror }) => mirror.host().call("coop.typing", {}),
  "coop.leave": async ({ mirror, leave }) => {
    await leave(mirror);
    return { ok: true };
  },
  "coop.track": async ({ mirror }, { task }) => {
    const track = await mirror.host().call("coop.track", { task });
    // Noted before the window gets the track, so the id is already known when the window asks for
    // its conversation.
    mirror.learnChild(track.id);
    return track;
  },
  "coop.tracks": async ({ mirror }) => {
    // Gives an empty list instead of an error while the host can't be asked.
    if (mirror.ended || !mirror.connected) return [];
    const tracks = await mirror.host().call("coop.tracks", {});
    for (const { id } of tracks) mirror.learnChild(id);
    return tracks;
  },
  "coop.trackDiff": ({ mirror }, { trackId }) => mirror.host().call("coop.trackDiff", { trackId }),

  "chat.send": ({ mirror }, { parentId, parts, answerWith }) => {
    // Noted before the message goes out, because the host may turn to this computer for a model
    // while the call is still open.
    mirror.lending.asked(answerWith);
    return mirror.host().call("chat.send", { parentId, parts, answerWith });
  },
  "chat.queue": ({ mirror }, { parts, joinTurn, answerWith }) => {
    mirror.lending.asked(answerWith);
    return mirror.host().call("chat.queue", { parts, joinTurn, answerWith });
  },
  "chat.secondOpinion": ({ mirror }, { messageId, model }) => {
    // The model asked for a second opinion plays the part that `answerWith` has in the calls
    // above.
    mirror.lending.asked(model);
    return mirror.host().call("chat.secondOpinion", { messageId, model });
  },
  "chat.react": ({ mirror }, { messageId, emoji, on }) =>
    mirror.host().call("chat.react", { messageId, emoji, on }),
  "chat.unqueue": ({ mirror }, { id }) => mirror.host().call("chat.unqueue", { id }),
  "chat.sendNow": ({ mirror }, { id }) => mirror.host().call("chat.sendNow", { id }),
  "chat.stop": ({ mirror }) => mirror.host().call("chat.stop", {}),
  "chat.continue": ({ mirror }) => mirror.host().call("chat.continue", {}),
  "chat.retry": ({ mirror }, { messageId }) => mirror.host().call("chat.retry", { messageId }),
  "chat.edit": ({ mirror }, { messageId, parts }) =>
    mirror.host().call("chat.edit", { messageId, parts }),
  "chat.respond": async ({ mirror }, { interactionId, answer }) => {
    const host = mirror.host();
    // Interactions have answers of several shapes. One without a `behavior` counts as not allowing
    // anything.
    const allows = "behavior" in answer && answer.behavior === "allow";
    // The permission must be in place before the host hears of it, since the host may run the tool
    // at once. If the call fails, it is taken back, so none is left over from an answer that
    // didn't get through.
    const takeBack = mirror.lending.tickets.answered(interactionId, allows);
    try {
      return await host.call("chat.respond", { interactionId, answer });
    } catch (error) {
      takeBack();
      throw error;
    }
  },
  "chat.contextBreakdown": ({ mirror }) => mirror.host().call("chat.contextBreakdown", {}),
  "chat.changePreview": ({ mirror }, { interactionId }) =>
    mirror.host().call("chat.changePreview", { interactionId }),
  "chat.editPreview": ({ mirror }, { callId }) =>
    mirror.host().call("chat.editPreview", { callId }),

  "artifacts.list": async ({ mirror }) =>
    mirror.ended || !mirror.connected ? [] : mirror.host().call("artifacts.list", {}),
  "tasks.output": ({ mirror }, { taskId, since }) =>
    mirror.host().call("tasks.output", { taskId, since }),
  "checkpoints.list": async () => [],
  "workspaces.diff": ({ mirror }, { path }) => mirror.host().call("session.diff", { path }),
  "files.upload": async ({ mirror }, { name, mime, dataBase64 }) =>
    FileRef.parse(await mirror.host().call("files.upload", { name, mime, dataBase64 })),
};

/**
 * Unlike a joined session, a child goes by the same id here and on the host.
 */
export interface ChildCall {
  readonly mirror: Mirror;
  readonly childId: string;
  readonly isWatchedElsewhere: boolean;
}

/** A sub-agent's conversation, or a track's, can only be read. */
const childCalls: Calls<ChildCall> = {
  "sessions.subscribe": async ({ mirror, childId }) => {
    const host = mirror.host();
    // Followed from now on: events may come before the conversation.
    const events = mirror.watchedChildren.get(childId) ?? new EventOrder();
    // An order that exists is used again, so a second window on the same child shares it with the
    // first. The listener looks children up in this map and drops events of those that aren't in
    // it.
    mirror.watchedChildren.set(childId, events);
    events.interrupted();
    const snapshot = await host.call("coop.subscribeChild", { sessionId: childId });
    // From here on, events are measured against the number that the snapshot was taken at.
    events.loaded(snapshot.seq);
    mirror.learn(snapshot);
    return snapshot;
  },
  "sessions.unsubscribe": async (call) => {
    letGoOfChild(call);
    return { ok: true };
  },
  "sessions.leave": async (call) => {
    letGoOfChild(call);
    return { deleted: false };
  },
  "sessions.markSeen": async () => ({ ok: true }),
  "artifacts.list": async () => [],
  "checkpoints.list": async () => [],
};

export function callMirror(call: MirrorCall, procedure: string, input: unknown): Promise<unknown> {
  return run(mirrorCalls, call, { procedure, input }, NOT_HERE);
}

export function callChild(call: ChildCall, procedure: string, input: unknown): Promise<unknown> {
  return run(childCalls, call, { procedure, input }, ONLY_READ);
}

const NOT_HERE = "That isn’t available in a session you joined.";
const ONLY_READ = "A sub-agent’s transcript in a session you joined is only for reading.";

async function run<Context>(
  calls: Calls<Context>,
  context: Context,
  { procedure, input }: { readonly procedure: string; readonly input: unknown },
  refusal: string,
): Promise<unknown> {
  // The procedure is any string at this point, so the typed table is read as a plain record.
  const table: Readonly<Record<string, unknown>> = calls;
  // Looks at the table's own entries only. A name such as `toString` would otherwise find an
  // inherited function and run it instead of being refused.
  const answer = Object.hasOwn(table, procedure) ? table[procedure] : undefined;
  if (typeof answer !== "function") throw appError("unsupported", refusal);
  // The window's connection has checked the input for this procedure.
  return answer(context, input);
}

/**
 * The host's state is kept as it came, and the version for this person is made anew for each
 * answer. That lets `coop.state` build on the kept one when the host is away.
 */
function stateCame(mirror: Mirror, state: CoopState): CoopState {
  mirror.state = state;
  return mirror.stateHere(state);
}

/**
 * Does nothing while another window has the session open. The host is told without waiting and a
 * failure is dropped, so closing a window works just as well when the host is away.
 */
function letGo({ mirror, isWatchedElsewhere }: MirrorCall): void {
  if (isWatchedElsewhere) return;
  mirror.watched = false;
  mirror.events.interrupted();
  mirror.reachable?.call("coop.unsubscribe", {}).catch(() => {});
}

function letGoOfChild({ mirror, childId, isWatchedElsewhere }: ChildCall): void {
  if (isWatchedElsewhere) return;
  // Enough to stop the child's events here, even if the host never hears that nobody reads them.
  mirror.watchedChildren.delete(childId);
  mirror.reachable?.call("coop.unsubscribeChild", { sessionId: childId }).catch(() => {});
}
