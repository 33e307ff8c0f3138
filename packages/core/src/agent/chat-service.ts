import type { ClientKind } from "@velmora/protocol/accounts";
import type { RunEvent, SessionSnapshot, SessionSummary } from "@velmora/protocol/domain";
import type { ChangePreview } from "@velmora/protocol/interactions";
import { toSummary } from "../sessions/session-row.ts";
import { rewindTo, switchBranch } from "./chat/branches.ts";
import type { FolderMoves } from "./chat/folder-moves.ts";
import { isSideChat } from "./chat/side-chat.ts";
import { startSideChat } from "./chat/start-side-chat.ts";
import { takeSnapshot } from "./chat/take-snapshot.ts";
import { type ChatParts, chatParts } from "./chat-parts.ts";
import type { Compaction } from "./compaction/compaction.ts";
import type { Messages } from "./messages/messages.ts";
import type { WaitingMessages } from "./messages/waiting-messages.ts";
import type { Answering } from "./people/answering.ts";
import type { InteractionBroker } from "./people/interactions.ts";
import type { BrowserChange, ChatServiceDeps } from "./ports.ts";
import type { Loops } from "./runs/loops.ts";
import type { Stopping } from "./runs/stopping.ts";
import type { BackgroundTasks } from "./sub-agents/background-tasks.ts";
import type { Delegation } from "./sub-agents/delegation.ts";

/** Owns every conversation while it runs: the door through which the rest of the backend comes. */
export class ChatService {
  /** Where a tool that runs asks people. */
  readonly interactions: InteractionBroker;
  readonly tasks: BackgroundTasks;
  readonly #deps: ChatServiceDeps;
  readonly #parts: ChatParts;

  constructor(deps: ChatServiceDeps, parts = chatParts(deps)) {
    this.#deps = deps;
    this.#parts = parts;
    this.interactions = parts.interactions;
    this.tasks = parts.tasks;
  }

  // ---- What people write ----

  send: Messages["send"] = (...args) => this.#parts.messages.send(...args);
  edit: Messages["edit"] = (...args) => this.#parts.messages.edit(...args);
  retry: Messages["retry"] = (...args) => this.#parts.messages.retry(...args);
  secondOpinion: Messages["secondOpinion"] = (...args) =>
    this.#parts.messages.secondOpinion(...args);
  continue: Messages["continue"] = (...args) => this.#parts.messages.continue(...args);
  react: Messages["react"] = (...args) => this.#parts.messages.react(...args);

  queue: WaitingMessages["queue"] = (...args) => this.#parts.waiting.queue(...args);
  unqueue: WaitingMessages["unqueue"] = (...args) => this.#parts.waiting.unqueue(...args);
  sendNow: WaitingMessages["sendNow"] = (...args) => this.#parts.waiting.sendNow(...args);

  /** Tells from which app the person writes now. */
  heardFrom(sessionId: string, app: ClientKind): void {
    this.#parts.coopTurns.heardFrom(sessionId, app);
  }

  // ---- What people are asked ----

  mayRespond: Answering["mayRespond"] = (...args) => this.#parts.answering.mayRespond(...args);
  respond: Answering["respond"] = (...args) => this.#parts.answering.respond(...args);
  waitingFor: Answering["waitingFor"] = (...args) => this.#parts.answering.waitingFor(...args);
  elicit: Answering["elicit"] = (...args) => this.#parts.answering.elicit(...args);

  /** What the call of an open card would change; null when nothing waits under this id. */
  changePreview(sessionId: string, interactionId: string): Promise<ChangePreview | null> {
    return this.#parts.previews.changePreview(sessionId, interactionId);
  }

  /** What an edit of the conversation changed; null when it made no such edit. */
  editPreview(sessionId: string, callId: string): Promise<ChangePreview | null> {
    return this.#parts.previews.editPreview(sessionId, callId);
  }

  /** To be called when somebody has left a shared session, or was removed. */
  forgetParticipant(sessionId: string, participantId: string): Promise<void> {
    return this.#parts.forgetParticipant(sessionId, participantId);
  }

  // ---- Where the conversation goes on ----

  async switchBranch(sessionId: string, messageId: string): Promise<SessionSnapshot> {
    await switchBranch(sessionId, messageId, this.#branches());
    return this.snapshot(sessionId);
  }

  rewindTo(sessionId: string, messageId: string): Promise<void> {
    return rewindTo(sessionId, messageId, this.#branches());
  }

  /** Fails with a sentence when there is nothing to summarize. */
  compact(sessionId: string, focus?: string): Promise<void> {
    return this.#parts.compact(sessionId, focus);
  }

  moveTo: FolderMoves["moveTo"] = (...args) => this.#parts.moves.moveTo(...args);
  moveSession: FolderMoves["moveSession"] = (...args) => this.#parts.moves.moveSession(...args);

  setGoal(sessionId: string, goal: string | null): Promise<void> {
    return this.#parts.setGoal(sessionId, goal);
  }

  startLoop: Loops["start"] = (...args) => this.#parts.loops.start(...args);
  stopLoops: Loops["stop"] = (...args) => this.#parts.loops.stop(...args);

  // ---- How it ends ----

  stop: Stopping["stop"] = (...args) => this.#parts.stopping.stop(...args);

  /** To be called before the session is deleted. */
  discard(sessionId: string): Promise<void> {
    return this.#parts.stopping.discard(sessionId);
  }

  /** To be called when the backend ends. */
  stopAll(): Promise<void> {
    return this.#parts.stopping.stopAll();
  }

  /** To be called with the sessions that still ran when the backend last ended. */
  cutOff(sessionIds: readonly string[]): Promise<void> {
    return this.#parts.delegation.cutOff(sessionIds);
  }

  // ---- What others see ----

  snapshot(sessionId: string): Promise<SessionSnapshot> {
    const { events, runs, tasks, outbox } = this.#parts;
    return takeSnapshot(sessionId, {
      repo: this.#deps.repo,
      events,
      isShared: (id) => this.#deps.coop.isShared(id),
      runStartedAt: (id) => runs.slot(id)?.startedAt,
      tasks: (id) => tasks.list(id),
      outbox: (id) => outbox.items(id),
    });
  }

  /** Sends an event from outside a run, numbered with the session's own. */
  notify(sessionId: string, event: RunEvent): void {
    this.#parts.events.emit(sessionId, event);
  }

  contextUsage: Compaction["contextUsage"] = (...args) =>
    this.#parts.compaction.contextUsage(...args);

  startSideChat(mainId: string, question = ""): Promise<SessionSummary> {
    return startSideChat(mainId, question, { repo: this.#deps.repo, send: this.send });
  }

  /** The side chats of a main session, the oldest first. */
  async sideChats(parentId: string): Promise<SessionSummary[]> {
    const children = await this.#deps.repo.children(parentId);
    return children.filter(isSideChat).map(toSummary);
  }

  isRunning(sessionId: string): boolean {
    return this.#parts.runs.isRunning(sessionId);
  }

  /** Waits for the session's run, if it has one. */
  settle(sessionId: string): Promise<void> {
    return this.#parts.runs.settle(sessionId);
  }

  /** What a restart of the backend would cut off. */
  activity(): { readonly turns: number; readonly background: number } {
    const { runs, tasks } = this.#parts;
    return { turns: runs.running().length, background: tasks.runningWork() };
  }

  /** While an update is being installed, no turn starts. What waits meanwhile starts afterwards. */
  setUpdating(updating: boolean): void {
    const { runs, outbox, nextTurns } = this.#parts;
    runs.setUpdating(updating);
    if (updating) return;
    for (const id of outbox.sessions()) {
      if (!runs.isRunning(id)) nextTurns.afterRun(id, false);
    }
  }

  /** The person archived or renamed the session: its tabs in their browser follow. */
  browserChanged(sessionId: string, change: BrowserChange): void {
    this.#parts.tools
      .browserChanged(sessionId, change)
      .catch((error) => this.#deps.warn("the browser couldn't follow a session's change", error));
  }

  /** Lets an agent work for one participant beside a shared session; answers its session's id. */
  startTrack: Delegation["startTrack"] = (...args) => this.#parts.delegation.startTrack(...args);

  /** Whether the agent of a co-op track is still at work. */
  trackWorking(parentId: string, trackId: string): boolean {
    return this.#parts.subAgents.isInBackground(parentId, trackId);
  }

  /** Settles when the track's agent has ended and its parent knows. */
  stopTrack(parentId: string, trackId: string): Promise<void> {
    return this.#parts.subAgents.stopBackground(parentId, trackId);
  }

  /** A folder's computer is being woken, or is awake: whoever waits for it is told. */
  async workspaceWaking(workspaceId: string, waking: boolean): Promise<void> {
    const { runs, events } = this.#parts;
    for (const id of runs.running()) {
      const session = await this.#deps.repo.getRow(id);
      if (session?.workspaceId === workspaceId && runs.isRunning(id)) {
        events.emit(id, { type: "phase", phase: waking ? "waking" : null });
      }
    }
  }

  #branches() {
    const { runs, events } = this.#parts;
    return {
      repo: this.#deps.repo,
      isRunning: (id: string) => runs.isRunning(id),
      emit: events.emit,
    };
  }
}
