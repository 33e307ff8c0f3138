/*
 * Runs tasks in child sessions and brings their reports back to the parent session. A tool call
 * enters through delegate, which takes a place, creates and links the child, and registers its
 * task; the child then works until it is at rest. In front, the report is the call's own output.
 * In the background the call answers at once, and the report follows as a note to the parent.
 * startTrack takes the background path without a tool call, and cutOff adds the notes that a
 * backend which died left unwritten.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { ULTRACODE_LEVEL } from "@velmora/protocol/effort";
import { escapeTags } from "@velmora/protocol/tags";
import { messageOf } from "../../message-of.ts";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { CoopTrack, SessionRow } from "../../sessions/session-row.ts";
import { type ToolCallContext, type ToolOutput, textOutput } from "../../tools/agent-tool.ts";
import {
  type Delegate,
  type DelegatedTask,
  GENERAL_PURPOSE,
} from "../../tools/session/sub-agent-tool.ts";
import { requireSession } from "../chat/require-session.ts";
import type { SessionModels } from "../chat/session-models.ts";
import type { Messages } from "../messages/messages.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { AgentEntry, ChatServiceDeps } from "../ports.ts";
import type { NextTurns } from "../runs/next-turns.ts";
import type { Notices } from "../runs/notices.ts";
import type { Runs } from "../runs/runs.ts";
import type { Stopping } from "../runs/stopping.ts";
import { AgentLinks } from "./agent-links.ts";
import { type AgentEnd, agentEnd, failed, STOPPED, withUnread } from "./agent-reports.ts";
import { agentTaskId, type BackgroundTasks } from "./background-tasks.ts";
import type { AgentPlace, SubAgents } from "./sub-agents.ts";

export interface DelegationDeps
  extends Pick<ChatServiceDeps, "extensions" | "models" | "settings" | "warn"> {
  readonly repo: Pick<SessionRepo, "branch" | "create" | "getMessage" | "getRow" | "updateMessage">;
  readonly subAgents: SubAgents;
  readonly sessionModels: Pick<SessionModels, "defaultModel">;
  readonly tasks: Pick<BackgroundTasks, "addAgent" | "endAgent">;
  readonly notices: Notices;
  readonly coopTurns: Pick<CoopTurns, "actorOf" | "discard" | "isGuestTurn" | "worksForGuest">;
  readonly messages: Pick<Messages, "send">;
  readonly runs: Pick<Runs, "isRunning" | "mayGoOn" | "settle">;
  readonly stopping: Pick<Stopping, "stop">;
  readonly nextTurns: Pick<NextTurns, "wake">;
  readonly promptOverrides: () => TemplateOverrides;
  readonly emit: (sessionId: string, event: RunEvent) => void;
}

export interface TrackStart {
  readonly task: string;
  readonly title: string;
  /** The folder in which the track works, beside the session's own. */
  readonly workspaceId: string;
  /** The participant for whom it works. */
  readonly participantId: string;
  readonly track: CoopTrack;
}

/** A sub-agent at work. */
interface Agent {
  readonly parentId: string;
  readonly child: SessionRow;
  readonly taskId: string;
  readonly place: AgentPlace;
  readonly stop: AbortController;
}

/** What definitions may call a model. */
const ALIASES = ["opus", "sonnet", "haiku", "fable"] as const;

const AGENT_OUTCOMES = {
  done: "has finished",
  failed: "ended without finishing",
  stopped: "was stopped",
} as const;
const STOPPED_BY_RESTART = "was stopped because Velmora restarted";

/** Hands tasks to sub-agents: child sessions that answer with one report. */
export class Delegation {
  readonly #deps: DelegationDeps;
  readonly #links: AgentLinks;

  constructor(deps: DelegationDeps) {
    this.#deps = deps;
    this.#links = new AgentLinks(deps);
  }

  /**
   * A refusal is returned as an error output instead of thrown, so the parent's model reads the
   * reason and can go on. Nothing is awaited before the place is taken, so calls that run side by
   * side ask for their places one after another.
   */
  readonly delegate: Delegate = async (parentId, call, task, signal) => {
    const place = this.#deps.subAgents.takePlace(parentId, task.background);
    if (typeof place === "string") return textOutput(place, true);
    const agent = await this.#placed(place, () => this.#start(parentId, call, task, place));
    if ("content" in agent) return agent;
    // A Stop that came meanwhile found no sub-agent yet.
    if (signal.aborted) agent.stop.abort();

    const chain = this.#deps.notices.chain(parentId);
    if (!task.background) {
      // In front, either the Stop of the parent's turn or that of the agent alone ends the work. A
      // background agent gets only its own signal, since it outlives the call.
      const either = AbortSignal.any([signal, agent.stop.signal]);
      return (await this.#work(agent, task.prompt, either, chain)).output;
    }
    this.#workInBackground(agent, task.prompt, chain, "The sub-agent failed: ");
    return textOutput(
      `The sub-agent "${task.description}" is now working in the background (task ${agent.taskId}). Go on with other work: its result arrives in this conversation as a note when it ends. Until then you know nothing of what it finds: don't guess at it, and don't wait for it with sleep or repeated checks.`,
    );
  };

  /** Lets an agent work for one participant beside a shared session; answers its session's id. */
  async startTrack(parentId: string, start: TrackStart): Promise<string> {
    const { repo, subAgents } = this.#deps;
    const place = subAgents.takeTrackPlace(parentId);
    if (typeof place === "string") throw new Error(place);
    const { title, workspaceId, participantId, track, task } = start;
    const agent = await this.#placed(place, async () => {
      const parent = await requireSession(repo, parentId);
      const overrides = {
        thinking: parent.overrides.thinking !== false,
        coopActor: participantId,
        coopTrack: track,
      };
      const given = { ...inherited(parent), workspaceId, title, overrides };
      return this.#begin(parentId, (await repo.create(given)).id, title, true, place);
    });
    this.#workInBackground(agent, task, 0, "The track failed: ");
    return agent.child.id;
  }

  /**
   * The backend ended without a word while these sessions worked: the parents of sub-agents in the
   * background still wait for their reports.
   */
  async cutOff(sessionIds: readonly string[]): Promise<void> {
    const { repo, warn } = this.#deps;
    for (const id of sessionIds) {
      // The try is inside the loop, so a session whose row can't be read or whose note fails
      // doesn't keep the others from being told.
      try {
        const child = await repo.getRow(id);
        const parentId = child?.parentSessionId;
        if (!child || !parentId || !(await this.#isAwaited(child, parentId))) continue;
        this.#noteEnded({ parentId, child, taskId: agentTaskId(id) }, STOPPED, STOPPED_BY_RESTART);
      } catch (error) {
        warn(`the end of the sub-agent ${id} wasn't told`, error);
      }
    }
  }

  /** Whether the parent's model was told that the session works in the background. */
  async #isAwaited({ id, overrides }: SessionRow, parentId: string): Promise<boolean> {
    if (overrides.coopTrack) return true;
    // A call in front gets its result only when the sub-agent ends. A result for a session that
    // was still at work therefore means that the call had answered at once, in the background;
    // without one, the call itself was cut off.
    const parts = (await this.#deps.repo.branch(parentId)).messages.flatMap(({ parts }) => parts);
    const call = parts.find((part) => part.type === "tool_call" && part.childSessionId === id);
    return (
      call?.type === "tool_call" &&
      parts.some((part) => part.type === "tool_result" && part.callId === call.id)
    );
  }

  /** Gives the place back when the sub-agent doesn't start. */
  async #placed<Started extends Agent | ToolOutput>(
    place: AgentPlace,
    start: () => Promise<Started>,
  ): Promise<Started> {
    // Stays false when start throws as well as when it answers with a refusal, so both give back
    // the budget and the background place. For a background agent that did start, leaveBackground
    // runs when its work has ended.
    let isStarted = false;
    try {
      const started = await start();
      isStarted = "child" in started;
      return started;
    } finally {
      if (!isStarted) {
        place.returnBudget();
        place.leaveBackground();
      }
    }
  }

  async #start(
    parentId: string,
    call: Pick<ToolCallContext, "messageId" | "callId">,
    { description, subagentType, background }: DelegatedTask,
    place: AgentPlace,
  ): Promise<Agent | ToolOutput> {
    const { repo, extensions, coopTurns } = this.#deps;
    const parent = await requireSession(repo, parentId);
    // The general-purpose type needs no definition, so the extensions aren't asked for it. Any
    // other name must match a definition exactly, or no session is created.
    const isDefined = subagentType !== GENERAL_PURPOSE;
    const { agents } = isDefined ? await extensions(parent) : { agents: [] };
    const definition = agents.find(({ name }) => name === subagentType);
    if (isDefined && !definition) {
      const sentence = `There is no sub-agent type "${subagentType}"; use one from the Agent tool's list.`;
      return textOutput(sentence, true);
    }

    const { overrides } = parent;
    const actor = coopTurns.actorOf(parentId);
    // thinking and remoteControl count as on unless they are exactly false, so an unset one
    // becomes true in the child. The conditional spreads leave their key out altogether when the
    // parent has nothing to pass on.
    const { id } = await repo.create({
      ...inherited(parent),
      model: this.#modelFor(parent, definition),
      title: description,
      overrides: {
        thinking: overrides.thinking !== false,
        remoteControl: overrides.remoteControl !== false,
        ...(overrides.originClient !== undefined && { originClient: overrides.originClient }),
        ...(overrides.explainChanges && { explainChanges: true }),
        ...(definition && { agent: definition.name }),
        ...(actor?.shared && actor.participant && { coopActor: actor.participant.id }),
      },
    });
    // Awaited before the agent begins, so the call already leads to the session when its first
    // turn starts. After a restart, this link is also how #isAwaited finds the call that a session
    // belongs to.
    await this.#links.add(call, id);
    if (coopTurns.isGuestTurn(parent)) coopTurns.worksForGuest(id);
    return this.#begin(parentId, id, description, background, place);
  }

  async #begin(
    parentId: string,
    childId: string,
    description: string,
    background: boolean,
    place: AgentPlace,
  ): Promise<Agent> {
    // The row is read back before the task is added, so a failed read leaves no task behind that
    // would show as running without an end. From here on it is #work that ends the task.
    const { repo, subAgents, tasks } = this.#deps;
    const child = await requireSession(repo, childId);
    const taskId = tasks.addAgent(parentId, { childSessionId: childId, description, background });
    return { parentId, child, taskId, place, stop: subAgents.begin(childId) };
  }

  #modelFor(parent: SessionRow, definition: AgentEntry | undefined): string | null {
    const { settings, subAgents } = this.#deps;
    // For "haiku" the setting of that alias counts, or the parent's model if it is unset; another
    // name is taken as it stands, and no name means the parent's model. If the parent has no
    // model, there is nothing to set the wanted one beside, so it is returned unchanged.
    const named = definition?.model ?? null;
    const alias = ALIASES.find((name) => name === named);
    const wanted = (alias ? settings().models.aliases[alias] : named) ?? parent.model;
    if (wanted === null || parent.model === null) return wanted;
    return subAgents.besideModel(wanted, parent.model);
  }

  /** Ends with the sub-agent's report, or fails; either way its task has ended then. */
  async #work(agent: Agent, prompt: string, signal: AbortSignal, chain: number): Promise<AgentEnd> {
    const { tasks, notices, subAgents, coopTurns } = this.#deps;
    const { parentId, child, taskId } = agent;
    try {
      const end = await this.#runChild(agent, prompt, signal, chain);
      tasks.endAgent(parentId, taskId, end.status);
      // The unread messages are taken here because the finally block discards the child's notices;
      // the returned value is built before that block runs.
      return withUnread(end, notices.unreadMessages(child.id));
    } catch (error) {
      tasks.endAgent(parentId, taskId, "failed");
      throw error;
    } finally {
      subAgents.ended(child.id);
      notices.discard(child.id);
      coopTurns.discard(child.id);
    }
  }

  #workInBackground(agent: Agent, prompt: string, chain: number, failure: string): void {
    const { runs, subAgents, warn } = this.#deps;
    const { parentId, child, place, stop } = agent;
    // The first catch turns failed work into a report, so the parent hears of it like of any other
    // end; the second warns when the note itself couldn't be added. The background place is freed
    // last, after the parent has been told.
    const done = this.#work(agent, prompt, stop.signal, chain)
      .catch((error) => failed(failure + messageOf(error)))
      .then((end) => {
        // Only a stop is put down to the restart, and only if the parent may not go on either;
        // work that finished just before keeps its own outcome.
        const isRestart = end.status === "stopped" && !runs.mayGoOn(parentId);
        this.#noteEnded(agent, end, isRestart ? STOPPED_BY_RESTART : undefined);
      })
      .catch((error) => warn(`the end of a sub-agent of session ${parentId} wasn't told`, error))
      .finally(place.leaveBackground);
    subAgents.worksInBackground(parentId, child.id, done);
  }

  /** Tells the parent's model. An idle parent starts a turn for it, unless somebody stopped the agent. */
  #noteEnded(
    { parentId, child, taskId }: Pick<Agent, "child" | "parentId" | "taskId">,
    { status, output }: AgentEnd,
    outcome: string = AGENT_OUTCOMES[status],
  ): void {
    const { notices, nextTurns, promptOverrides } = this.#deps;
    const { id: sessionId, title } = child;
    const result = output.content.flatMap((part) => (part.type === "text" ? part.text : []));
    // The result is text from a model, and escaping keeps tags in it from passing for the note's
    // own: "Found <env>" arrives as "Found ‹env>".
    const vars = {
      title: escapeTags(title),
      outcome,
      result: escapeTags(result.join("\n")),
    };
    notices.add(parentId, {
      part: {
        type: "context",
        text: renderNote("notes/background-agent", vars, promptOverrides()),
        notice: { kind: "agent", taskId, title, status, sessionId },
      },
      wake: status !== "stopped",
    });
    // Comes after the note is added, so a turn that starts now finds it.
    nextTurns.wake(parentId);
  }

  async #runChild(
    { child, place }: Agent,
    prompt: string,
    signal: AbortSignal,
    chain: number,
  ): Promise<AgentEnd> {
    const { repo, messages, notices, stopping, warn } = this.#deps;
    // This may wait in line before the prompt is sent. Without a turn the child has asked no
    // model, so its budget goes back and it ends as stopped.
    const release = await this.#turnOnServer(child, signal);
    if (!release) {
      place.returnBudget();
      return STOPPED;
    }
    const stopped = Promise.withResolvers<void>();
    const stop = () => {
      stopping
        .stop(child.id)
        .catch((error) => warn(`stopping the sub-agent ${child.id} failed`, error))
        .finally(stopped.resolve);
    };
    signal.addEventListener("abort", stop, { once: true });
    try {
      await messages.send(child.id, [{ type: "text", text: prompt }]);
      notices.continueChain(child.id, chain);
      // A run that doesn't heed its Stop is let go, and never settles.
      await Promise.race([this.#atRest(child.id), stopped.promise]);
    } catch (error) {
      // After a Stop, an error is taken as its consequence and the end is STOPPED; otherwise it
      // goes on to #work, which marks the task as failed.
      if (!signal.aborted) throw error;
    } finally {
      // Both steps run on every way out: a later abort mustn't stop a child that is at rest, and
      // the turn on the server would stay taken without release.
      signal.removeEventListener("abort", stop);
      release();
    }
    return signal.aborted ? STOPPED : agentEnd((await repo.branch(child.id)).messages);
  }

  /** What people write to a sub-agent while it works may give it another turn. */
  async #atRest(childId: string): Promise<void> {
    const { runs } = this.#deps;
    while (runs.isRunning(childId)) await runs.settle(childId);
  }

  /** As many sub-agents run on a server as it answers requests; null when stopped before its turn. */
  async #turnOnServer(child: SessionRow, signal: AbortSignal): Promise<(() => void) | null> {
    const { models, sessionModels, emit } = this.#deps;
    const ref = child.model ?? sessionModels.defaultModel(child);
    const onWait = (ahead: number | null) => emit(child.id, { type: "queued", ahead });
    try {
      const release = ref ? await models.agentTurn(ref, signal, onWait, child.userId) : () => {};
      if (!signal.aborted) return release;
      // The turn came just as the agent was stopped. It is given back here because the caller gets
      // null and has nothing to release.
      release();
      return null;
    } catch {
      return null;
    }
  }
}

/** Sub-agents don't orchestrate others, which is what Ultracode adds to its level. */
function inherited(parent: SessionRow) {
  // Only these fields pass to a child, and each caller builds the overrides itself.
  // parentSessionId ties the child to its parent, and cutOff finds the parent by it.
  const { mode, userId, projectId, workspaceId, model, effort, permissionMode } = parent;
  return {
    ...{ mode, userId, projectId, workspaceId, model, permissionMode },
    effort: effort === "ultracode" ? ULTRACODE_LEVEL : effort,
    parentSessionId: parent.id,
  };
}
