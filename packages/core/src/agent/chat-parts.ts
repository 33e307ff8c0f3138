/*
 * Builds the set of services behind conversations and ties them together with callbacks and shared
 * dependency objects. The build order matters: a service made early reaches a later one through an
 * arrow function, while one made after its partner can take the method directly. A run enters
 * through `runs`, which makes a SessionRun from `runDeps` and tells `nextTurns` afterwards.
 * Questions to people pass through `interactions`, whose changes update the stored session, its
 * status and its listeners. No callback may be called before the constants that it names are set.
 */
import type { PendingInteraction } from "@velmora/protocol/interactions";
import type { SessionRow } from "../sessions/session-row.ts";
import { SessionEvents } from "./chat/events.ts";
import { FolderMoves } from "./chat/folder-moves.ts";
import type { SessionMemory } from "./chat/session-memory.ts";
import { SessionModels } from "./chat/session-models.ts";
import { Compaction } from "./compaction/compaction.ts";
import { compactOnRequest } from "./compaction/manual-compaction.ts";
import { announce } from "./context/announce.ts";
import { inSandbox } from "./context/in-sandbox.ts";
import { LearnedWindows } from "./context/learned-windows.ts";
import { ModelHistory } from "./context/model-history.ts";
import { RequestPreparation } from "./context/prepare-request.ts";
import { RequestFrames } from "./context/request-frame.ts";
import { toolNotes } from "./hooks/after-tool.ts";
import { Messages } from "./messages/messages.ts";
import { Outbox } from "./messages/outbox.ts";
import { WaitingMessages } from "./messages/waiting-messages.ts";
import { Answering } from "./people/answering.ts";
import { CoopTurns } from "./people/coop-turns.ts";
import { forgetParticipant } from "./people/forget-participant.ts";
import { InteractionBroker } from "./people/interactions.ts";
import { toolPermissions } from "./permissions/tool-permissions.ts";
import type { ChatServiceDeps, ToolsPort } from "./ports.ts";
import { setGoal } from "./runs/goals.ts";
import { Loops } from "./runs/loops.ts";
import { NextTurns } from "./runs/next-turns.ts";
import { Notices } from "./runs/notices.ts";
import { Runs } from "./runs/runs.ts";
import { SessionRun, type SessionRunDeps } from "./runs/session-run.ts";
import { SessionStatuses } from "./runs/session-status.ts";
import { STOP_GRACE_MS, Stopping } from "./runs/stopping.ts";
import { UsageGate } from "./runs/usage-gate.ts";
import { GoalJudge } from "./side-requests/goal-judge.ts";
import { Suggestions } from "./side-requests/suggestions.ts";
import { Titles } from "./side-requests/titles.ts";
import { BackgroundTasks } from "./sub-agents/background-tasks.ts";
import { Delegation } from "./sub-agents/delegation.ts";
import { SubAgents } from "./sub-agents/sub-agents.ts";
import { sessionTools } from "./tools/session-tools.ts";

export type ChatParts = ReturnType<typeof chatParts>;

/**
 * Makes the services that conversations consist of. Each alone keeps and clears its own state. They
 * need each other, so some are looked up only when they are called.
 */
export function chatParts(deps: ChatServiceDeps) {
  const { repo, warn, now = Date.now } = deps;
  const timeZone = deps.timeZone ?? Intl.DateTimeFormat().resolvedOptions().timeZone;
  const events = new SessionEvents(deps.sessionEvent);
  const { emit } = events;
  // Made early, though its callbacks name `runDeps`, `nextTurns` and `memories`, which are set
  // further down. That works because the names are read only when a callback is called; a call
  // during construction would throw a ReferenceError. The written type spares TypeScript from
  // inferring it through a circle of callbacks.
  const runs: Runs = new Runs({
    run: (id, signal, start) => new SessionRun(runDeps, id, signal, start).carryOut(),
    afterRun: (id, stopped) => nextTurns.afterRun(id, stopped),
    memories: () => memories,
    warn,
    now,
  });

  // Nobody waits for the release: a rejection is only warned about, so it can't fail the run or
  // the question that caused it. `question` is the kind of card being opened, or null when no card
  // is the cause.
  const release = (id: string, question: PendingInteraction["kind"] | null) => {
    tools.release(id, question).catch((error) => warn("releasing the computer failed", error));
  };
  const notices = new Notices({
    repo,
    emit,
    isRunning: (id) => runs.isRunning(id),
    isWakeTurn: (id) => runs.isWakeTurn(id),
  });
  // `now` and `timeZone` come after the spread of `deps`, so that their defaults win over values
  // left undefined there.
  const common = {
    ...deps,
    now,
    timeZone,
    emit,
    windows: new LearnedWindows(),
    addContextMessage: notices.addContextMessage,
    isRunning: (id: string) => runs.isRunning(id),
    isCurrent: (id: string, signal: AbortSignal) => runs.isCurrent(id, signal),
    runStartedAt: (id: string) => runs.slot(id)?.startedAt,
    asking: (id: string) => interactions.asking(id),
    releaseComputer: (id: string) => release(id, null),
  };

  const statuses = new SessionStatuses({ ...common, seq: (id) => events.seq(id) });
  const interactions: InteractionBroker = new InteractionBroker({
    now,
    // The card is stored before it is announced, so a window that reads the session on hearing the
    // event finds the same card. The release at the start isn't awaited and doesn't delay either
    // step.
    pendingChanged: async (id, pending) => {
      if (pending) release(id, pending.kind);
      await repo.patchQuietly(id, { pending });
      emit(id, { type: "pending", pending });
      // An answered card leads back to what the session was doing. With a run still going,
      // "waiting" becomes "running"; without one it becomes "idle", and `nextTurns` is then told
      // as if a run had just ended, since no run is there to do so.
      const status = runs.isRunning(id) ? "running" : "idle";
      await statuses.set(id, pending ? "waiting" : status);
      if (!pending && !runs.isRunning(id)) nextTurns.afterRun(id, false);
    },
  });

  const outbox = new Outbox(emit);
  const coopTurns = new CoopTurns(deps);
  const subAgents = new SubAgents(deps);
  const models = new SessionModels(common);
  const usage = new UsageGate(common);
  const owners = { runs, events, notices, statuses, outbox, coopTurns, subAgents, models, usage };

  const tasks = new BackgroundTasks({
    now,
    changed: (id, list) => emit(id, { type: "tasks", tasks: list }),
    stopAgent: (id) => stopping.stop(id),
  });
  const loops: Loops = new Loops({
    tasks,
    now,
    // One of the three is enough, so a session with no run but an open question still counts as
    // busy.
    busy: (id) => runs.isRunning(id) || interactions.asking(id) || nextTurns.isLoopSending(id),
    send: (id, tick) => nextTurns.sendFromLoop(id, tick),
    ...(deps.loopMinIntervalMs && { minIntervalMs: deps.loopMinIntervalMs }),
  });
  const moves = new FolderMoves({ ...common, notices, outbox });
  const nextTurns = new NextTurns({ ...common, ...owners, loops, applyMove: moves.applyMove });
  // `nextTurns` exists by now and hands over its method directly, while `tools` comes later and
  // needs the arrow. A grace time of 0 is kept, because `??` falls back only for null and
  // undefined; the loops' interval is tested for truth, so a 0 there leaves the key out.
  const stopping: Stopping = new Stopping({
    ...common,
    ...owners,
    loops,
    tasks,
    closeTools: (id) => tools.closeSession(id),
    afterRun: nextTurns.afterRun,
    graceMs: deps.stopGraceMs ?? STOP_GRACE_MS,
  });
  const messages = new Messages({ ...common, ...owners });
  const waiting = new WaitingMessages({
    ...common,
    ...owners,
    messages,
    nextTurns,
    cutOff: stopping.cutOff,
  });

  const isInSandbox = (session: SessionRow) => inSandbox(session, deps.folders);
  const permissions = toolPermissions({
    ...common,
    coopTurns,
    interactions,
    sessionModels: models,
    inSandbox: isInSandbox,
  });
  const notes = toolNotes({ ...deps.toolServices, ...common, coopTurns, usage });
  // `owners.models` is the SessionModels and hides the `models` of `deps` wherever `owners` is
  // spread after `common`. Here `deps.models` is put back under that name, and the SessionModels
  // go by `sessionModels`.
  const agentDeps = {
    ...{ ...common, ...owners, models: deps.models, sessionModels: models },
    ...{ tasks, messages, stopping, nextTurns, moves, interactions },
  };
  const delegation = new Delegation(agentDeps);
  // Tools given in `deps` replace the built ones altogether, and with them the `authorize` and
  // `delegate` passed in here. The permissions and the delegation are made all the same, since the
  // returned parts use them.
  const tools: ToolsPort =
    deps.tools ??
    sessionTools({
      ...agentDeps,
      inSandbox: isInSandbox,
      delegate: delegation.delegate,
      authorize: permissions.authorize,
    });
  // Functions taken off their object are called without `this`, so those destructured here and
  // below must be bound to their instance. Wrapping the call in an arrow, as with
  // `coopTurns.actorOf`, works for ordinary methods too.
  const { effortOptions, defaultModel } = models;
  const frames = new RequestFrames({
    ...common,
    toolsFor: tools.list,
    inSandbox: isInSandbox,
    effortOptions,
    actorOf: (id) => coopTurns.actorOf(id),
  });
  const { requestContext, storedSnapshot, laneOf, textOf } = frames;
  const { forModel } = new ModelHistory({
    ...common,
    textOf,
    senders: (id) => coopTurns.senders(id),
    liveParts: (id) => events.reply(id),
  });
  const compaction = new Compaction({
    ...common,
    defaultModel,
    smallModel: subAgents.smallModel,
    requestContext,
    storedSnapshot,
    forModel,
    forgetContext: (id) => events.forgetContext(id),
  });
  const { measure, compactNow } = compaction;
  const suggestions = new Suggestions({ ...common, ...owners });
  const goals = new GoalJudge({ ...common, ...owners });
  // `runs` gets this list through its callback, and the returned parts carry the same array. A new
  // service that has to act as a SessionMemory must be added here, or neither of them reaches it.
  const memories: readonly SessionMemory[] = [
    events,
    notices,
    outbox,
    coopTurns,
    subAgents,
    compaction,
    suggestions,
    ...permissions.memories,
    ...notes.memories,
  ];
  const { prepareRequest } = new RequestPreparation({
    ...common,
    forModel,
    measure,
    autoCompact: compaction.autoCompact,
    deliverNotices: notices.deliverNotices,
    takeOutbox: waiting.takeOutbox,
    laneOf,
  });

  const announceDeps = {
    ...common,
    effortOptions,
    roster: (id: string) => coopTurns.roster(id),
    contextFill: (id: string) => events.contextFill(id),
    isInTerminal: (id: string) => coopTurns.appOf(id) === "cli",
  };
  const changeGoal = (id: string, goal: string | null) => setGoal(id, goal, { ...common, notices });
  // One object serves all runs, so whatever belongs to a single run has to come through the id,
  // signal and start given to SessionRun. No run may start before this is set.
  const runDeps: SessionRunDeps = {
    ...common,
    ...owners,
    tools,
    afterTool: notes.afterTool,
    titles: new Titles({ ...common, ...owners, browserChanged: tools.browserChanged }),
    suggestions,
    goals,
    // A run can only clear the goal; setting one is left to the `setGoal` that is returned below.
    clearGoal: (id) => changeGoal(id, null),
    requestContext,
    offerNewConnectors: frames.offerNewConnectors,
    announce: (session, request) => announce(session, request, announceDeps),
    prepareRequest,
    observeUsage: compaction.observeUsage,
  };
  const compactDeps = { ...common, ...owners, requestContext, compactNow, forModel, measure };

  return {
    ...owners,
    tools,
    memories,
    interactions,
    tasks,
    loops,
    moves,
    stopping,
    messages,
    waiting,
    nextTurns,
    delegation,
    compaction,
    goals,
    answering: new Answering({ repo, interactions, coopTurns }),
    previews: permissions.previews,
    forgetParticipant: (id: string, participantId: string) =>
      forgetParticipant(id, participantId, {
        ...{ repo, interactions, rules: permissions.rules },
        ...owners,
      }),
    setGoal: changeGoal,
    compact: (id: string, focus?: string) => compactOnRequest(id, focus, compactDeps),
  };
}
