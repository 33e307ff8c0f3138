/*
 * Carries a session's turn from its "running" status through refusals, hooks, the choice of a
 * model and the request to the turns themselves, and then stores how the session stands. A step
 * that ends the turn early returns a status, and what the steps throw is caught in one place,
 * where it becomes an error reply or, after a Stop, nothing. The session id and the abort signal
 * together stand for the run. After waits the code asks whether that pair is still current,
 * because a newer run may have the session by then.
 */
import type { RunEvent, SessionStatus } from "@velmora/protocol/domain";
import { LIMIT_REACHED } from "@velmora/protocol/limits";
import type { Message, MessageError, Usage } from "@velmora/protocol/messages";
import { renderNote } from "../../prompts/template.ts";
import { ModelUnavailableError } from "../../providers/model-unavailable.ts";
import { HOOK_BLOCKED } from "../../sessions/blocked-messages.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { SessionEvents } from "../chat/events.ts";
import { requireSession } from "../chat/require-session.ts";
import type { SessionModels } from "../chat/session-models.ts";
import { thresholdAfterOverflow } from "../context/context-room.ts";
import type { LearnedWindows } from "../context/learned-windows.ts";
import type { RequestContext } from "../context/request-context.ts";
import type { RequestFrames } from "../context/request-frame.ts";
import type { AfterTool } from "../hooks/after-tool.ts";
import { beforeTurn } from "../hooks/before-turn.ts";
import { expandSlash } from "../messages/slash-commands.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { TurnActor } from "../people/turn-actor.ts";
import type { ChatServiceDeps, ResolvedModel, SessionHooks, ToolsPort } from "../ports.ts";
import type { Suggestions } from "../side-requests/suggestions.ts";
import type { Titles } from "../side-requests/titles.ts";
import { type SubAgents, stepCap } from "../sub-agents/sub-agents.ts";
import { runTurn } from "../turn/run-turn.ts";
import type { PreparedRequest, TurnOptions, TurnResult } from "../turn/turn-options.ts";
import { furtherRounds } from "./further-rounds.ts";
import type { GoalChecks } from "./goals.ts";
import { runStore } from "./run-store.ts";
import type { Runs, TurnStart } from "./runs.ts";
import { type SessionStatuses, turnErrorOf } from "./session-status.ts";
import type { UsageGate } from "./usage-gate.ts";

export interface SessionRunDeps
  extends Pick<
    ChatServiceDeps,
    | "repo"
    | "coop"
    | "extensions"
    | "hooks"
    | "limits"
    | "memory"
    | "person"
    | "promptOverrides"
    | "recordUsage"
    | "warn"
  > {
  readonly tools: Pick<ToolsPort, "authorize">;
  readonly afterTool: AfterTool;
  readonly runs: Pick<Runs, "isCurrent">;
  readonly events: Pick<SessionEvents, "emit" | "showReply">;
  readonly statuses: SessionStatuses;
  readonly coopTurns: Pick<CoopTurns, "turnActor">;
  readonly usage: Pick<UsageGate, "limitError" | "warnAboutLimits">;
  readonly models: SessionModels;
  readonly subAgents: Pick<SubAgents, "beginBudget" | "definedAgent">;
  readonly titles: Pick<Titles, "generateTitle">;
  readonly suggestions: Pick<Suggestions, "suggestReply">;
  /**
   * The class itself calls neither goals nor clearGoal. Both reach furtherRounds with the deps
   * that #runTurns spreads into its argument.
   */
  readonly goals: GoalChecks;
  readonly clearGoal: (sessionId: string) => Promise<void>;

  readonly windows: Pick<LearnedWindows, "overflowed">;
  readonly requestContext: RequestFrames["requestContext"];
  readonly offerNewConnectors: RequestFrames["offerNewConnectors"];
  /** The person's message with a note of what changed since the model's last turn, or null. */
  readonly announce: (session: SessionRow, request: RequestContext) => Promise<Message | null>;
  readonly prepareRequest: (request: RequestContext) => Promise<PreparedRequest>;
  readonly observeUsage: (request: RequestContext, usage: Usage) => void;
  readonly addContextMessage: (sessionId: string, note: string) => Promise<void>;
  /** Whether a question of the session is open. */
  readonly asking: (sessionId: string) => boolean;
  /** The turn's hold on the person's screen and browser ends. */
  readonly releaseComputer: (sessionId: string) => void;
}

/**
 * One run of a session, from the status that announces it to the one that ends it. After a Stop the
 * session may be taken from a run that still waits for something: from then on it changes nothing.
 */
export class SessionRun {
  readonly #deps: SessionRunDeps;
  readonly #id: string;
  /**
   * Has two uses: it breaks off what the run waits for, and it tells this run from a later one of
   * the same session.
   */
  readonly #signal: AbortSignal;
  readonly #start: TurnStart;

  constructor(deps: SessionRunDeps, sessionId: string, signal: AbortSignal, start: TurnStart) {
    this.#deps = deps;
    this.#id = sessionId;
    this.#signal = signal;
    this.#start = start;
  }

  /**
   * What #answer throws turns into a status here. What the closing steps throw, such as a final
   * status that can't be stored, still reaches the caller.
   */
  async carryOut(): Promise<void> {
    const { statuses, asking, releaseComputer, warn } = this.#deps;
    /** Null when nobody may have the turn any more. */
    let status: SessionStatus | null;
    try {
      // Stands inside the try, so that a failed write of this status is handled like a failed
      // turn.
      await statuses.set(this.#id, "running");
      status = await this.#answer();
    } catch (error) {
      // The error of #stayCurrent arrives here as well, and ends the run without a word.
      if (!this.#isCurrent()) return;
      // What the person's Stop breaks off also fails, but that is no news to them.
      status = this.#signal.aborted ? "idle" : "error";
      if (status === "error") {
        // If the turn failed because nothing can be written, this write fails too. The warning
        // takes its place, and the closing status below is still told.
        await this.#fail(turnErrorOf(error)).catch((failure) =>
          warn(`the failure of a turn in session ${this.#id} couldn't be stored`, failure),
        );
      }
    }
    // Asked again, since storing the failure was one more wait, and a normal return from #answer
    // hasn't been checked at all.
    if (!this.#isCurrent()) return;
    if (this.#signal.aborted || status === null) await this.#start.stopped?.();
    // An open question wins over how the turn ended: "error" with a question open is stored as
    // "waiting". A null status is stored as "idle" but not marked as finished, because isFinished
    // compares before null is replaced.
    const isAsking = asking(this.#id);
    const isFinished = status === "idle" && !isAsking && !this.#signal.aborted;
    releaseComputer(this.#id);
    await statuses.set(this.#id, isAsking ? "waiting" : (status ?? "idle"), isFinished);
  }

  /** Answers the person's message, and how the session stands then. */
  async #answer(): Promise<SessionStatus | null> {
    const { repo, coopTurns, hooks } = this.#deps;
    const session = await requireSession(repo, this.#id);
    const actor = await coopTurns.turnActor(session);
    // Null instead of "idle" makes carryOut call the stopped callback although nobody aborted.
    if (!actor) return null;
    // A refusal that people should see has stored its reply by now, so only the status is handed
    // on.
    const refused = await this.#refused(actor);
    if (refused) return refused;

    const sessionHooks = await hooks.forSession(session);
    this.#stayCurrent();
    // A blocked message leaves the session "idle", although the reply stored for it carries an
    // error.
    if (isTopLevel(session) && (await this.#isBlocked(session, sessionHooks))) return "idle";
    this.#stayCurrent();
    // A command may have kept the turn waiting until the person stopped it.
    if (this.#signal.aborted) return "idle";
    // Comes after the hook, which is therefore asked before this run expands a command.
    if (isTopLevel(session) && this.#start.submitted) {
      await this.#rewrite(await expandSlash(session, this.#deps));
    }

    // Handed to the model's resolution to be filled. The notes are stored further down, after the
    // announcement has been written into the person's message.
    const notes: string[] = [];
    const model = await this.#model(session, actor, notes);
    this.#stayCurrent();
    const request = await this.#deps.requestContext(session, model, this.#signal, true);
    this.#stayCurrent();
    if (isTopLevel(session)) await this.#rewrite(await this.#deps.announce(session, request));
    for (const note of notes) await this.#note(note);
    // A start without wake counts as one that somebody asked for, hence the comparison with true.
    if (request.ultracode) {
      this.#deps.subAgents.beginBudget(this.#id, this.#start.wake === true);
    }

    const result = await this.#runTurns(session, actor, request, sessionHooks);
    this.#stayCurrent();
    await this.#showError(result);
    // Nothing in there is awaited, so the closing status doesn't wait for a title or a suggestion.
    if (!actor.shared) this.#workBeside(session, model, result);
    // The stop reason alone decides. An error that came with another stop reason would be shown by
    // #showError and still leave the session "idle".
    return result.stopReason === "error" ? "error" : "idle";
  }

  /** What follows a turn without anybody waiting for it. */
  #workBeside(session: SessionRow, model: ResolvedModel, { stopReason }: TurnResult): void {
    const { titles, memory, suggestions } = this.#deps;
    // Can be the second request for a title in one turn, after the one in onStart. Sessions with a
    // parent get here too, but not past the next line.
    titles.generateTitle(this.#id, model);
    if (!isTopLevel(session) || this.#signal.aborted) return;
    memory.turnEnded(session);
    if (stopReason === "end") suggestions.suggestReply(this.#id, model);
  }

  /** Ends the turn before it costs anything, if it can't be answered; then tells how that ends. */
  async #refused(actor: TurnActor): Promise<SessionStatus | null> {
    // The first reason found is the one told: a problem with the actor, then the shared cap, then
    // the payer's limit.
    const { coop, usage } = this.#deps;
    if (actor.problem) {
      const error = { code: "model_unavailable", message: actor.problem, retryable: false };
      return this.#refuse(error);
    }
    const { forParticipant } = actor;
    // Without a participant the cap isn't looked up. Otherwise the result is the text to show, and
    // a falsy one lets the turn go on.
    const capReached = forParticipant && coop.sharedCapReached(this.#id, forParticipant);
    if (capReached) {
      return this.#refuse({ code: LIMIT_REACHED, message: capReached, retryable: false });
    }
    // Asked for whoever pays, who need not be the session's user.
    const limit = await usage.limitError(actor.payer);
    if (!limit) return null;
    // Nobody asked for this turn, so nobody has to hear why there is none.
    return this.#start.wake ? "idle" : this.#refuse(limit);
  }

  async #refuse(error: MessageError): Promise<SessionStatus> {
    await this.#fail(error);
    return "error";
  }

  async #isBlocked(session: SessionRow, hooks: SessionHooks): Promise<boolean> {
    const { submitted } = this.#start;
    const start = await beforeTurn(session, hooks, submitted, this.#deps.repo, this.#signal);
    // Without a block there is a message, whose parts replace those stored under the same id.
    if (!("block" in start)) {
      await this.#rewrite(start.message);
      return false;
    }
    const message = `A UserPromptSubmit hook blocked this message: ${start.block}`;
    await this.#fail({ code: HOOK_BLOCKED, message, retryable: false });
    return true;
  }

  async #model(session: SessionRow, actor: TurnActor, notes: string[]): Promise<ResolvedModel> {
    const { models, repo } = this.#deps;
    // The actor's model goes before the session's. With neither, the throw ends in turnErrorOf,
    // which makes it "no_model", an error that can't be retried.
    const ref = actor.ref ?? (await models.modelRef(session));
    if (!ref) throw new ModelUnavailableError("Add a model provider to start chatting.");
    const model = await models.resolveSessionModel(session, ref, notes, actor.modelUser);
    this.#stayCurrent();
    // What the session began on stays its model when the default changes.
    if (session.model === null && actor.ref === null) {
      // A model that the actor brought is left out, or it would stick to the session for later
      // turns by others.
      await repo.update(session.id, { model: model.info.ref });
    }
    return model;
  }

  async #runTurns(
    session: SessionRow,
    actor: TurnActor,
    request: RequestContext,
    hooks: SessionHooks,
  ): Promise<TurnResult> {
    // Built once and used again for further rounds. What the callbacks change in the request, such
    // as its threshold, therefore holds in those rounds too.
    const options = await this.#turnOptions(session, actor, request, hooks);
    const first = await runTurn(options);
    // A session with a parent gets this one turn and no further rounds.
    if (!isTopLevel(session)) return first;
    return furtherRounds(
      {
        ...this.#deps,
        session,
        model: request.model,
        hooks,
        signal: this.#signal,
        // The note has to be stored before the next turn begins. If the run was let go meanwhile,
        // #note throws and no turn follows.
        again: async (note) => {
          await this.#note(note);
          return runTurn(options);
        },
      },
      first,
    );
  }

  async #turnOptions(
    session: SessionRow,
    actor: TurnActor,
    request: RequestContext,
    hooks: SessionHooks,
  ): Promise<TurnOptions> {
    const { repo, events, limits, tools, subAgents, promptOverrides } = this.#deps;
    const { adapter, info } = request.model;
    // The names as they stand when the options are built, used for the note about cut output.
    // authorize reads request.tools anew for each call, so a list that changed midway counts
    // there.
    const offered = request.tools.map(({ name }) => name);
    const agent = await subAgents.definedAgent(session);
    // The agent's own maxTurns goes before the cap by session and tier. If both are undefined,
    // maxSteps is left out of the options altogether.
    const maxSteps = agent?.maxTurns ?? stepCap(session, info.tier);
    const isOwnTurn = actor.ref === null && actor.payer === session.userId;
    // A turn on somebody else's model or bill doesn't ask for a title when it starts.
    const wantsTitle = isTopLevel(session) && session.title === "" && isOwnTurn;
    // Drops the event instead of throwing, since a tool that outlived its run may still call this
    // at any later time.
    const emit = (event: RunEvent) => {
      if (this.#isCurrent()) events.emit(this.#id, event);
    };
    return {
      sessionId: this.#id,
      ...(actor.shared && actor.participant && { author: actor.participant.id }),
      repo: runStore(repo, () => this.#isCurrent()),
      adapter,
      model: info,
      system: request.system,
      tools: request.tools,
      // Asked anew at each call. The fixed list serves when the request has no such function or
      // gets nothing from it.
      availableTools: () => request.availableTools?.() ?? request.tools,
      ...(maxSteps !== undefined && { maxSteps }),
      effort: request.effort,
      ...(info.temperature !== undefined && { temperature: info.temperature }),
      signal: this.#signal,
      queue: {
        priority: isTopLevel(session) ? "foreground" : "subagent",
        owner: this.#id,
        onWait: (ahead) => emit({ type: "queued", ahead }),
        // Asked for earlier, the answer would wait for it on a server that takes one at a time.
        ...(wantsTitle && {
          onStart: () => this.#deps.titles.generateTitle(this.#id, request.model),
        }),
      },
      emit,
      live: (messageId, parts) => {
        if (this.#isCurrent()) events.showReply(this.#id, messageId, parts);
      },
      // Throws where emit stays silent: a run that was let go must not prepare another request.
      prepare: () => {
        this.#stayCurrent();
        return this.#deps.prepareRequest(request);
      },
      // Learns from a request that was too long. If no size is known from a last request, the
      // threshold stands in for it: with a threshold of 150,000 and no last, used is 150,000,
      // while a last.used of 180,000 would be taken as it is. The new threshold is written into
      // the shared request, so it holds from then on.
      recoverOverflow: ({ message }) => {
        const { threshold, maxOutputTokens, last } = request;
        const used = last?.used ?? threshold;
        const named = this.#deps.windows.overflowed(info, message, used);
        request.threshold = thresholdAfterOverflow(named, threshold, used, maxOutputTokens);
      },
      authorize: (call, tool, messageId) =>
        tools.authorize({
          session,
          call,
          tool,
          offered: new Set(request.tools.map(({ name }) => name)),
          messageId,
          signal: this.#signal,
        }),
      // The same payer as in #refused and #countUsage, so that limits and usage fall on one
      // person.
      admit: () => limits.admit(actor.payer),
      afterTool: async (call, output) => {
        // Awaited before the hook, so the new tools are dealt with by the time the call's result
        // is handed back.
        if (call.name === "AddConnector" && !output.isError)
          await this.#offerNewConnectors(request);
        return this.#deps.afterTool(session, hooks, call, output, this.#signal);
      },
      onOutputCut: () => this.#note(renderNote("notes/output-cut", {}, promptOverrides(), offered)),
      onUsage: (usage) => this.#countUsage(session, actor, request, usage),
    };
  }

  /** The model has been told that it can use them from its next step on. */
  async #offerNewConnectors(request: RequestContext): Promise<void> {
    const { offerNewConnectors, warn } = this.#deps;
    // The connector has been added by now, so a failure here is only warned about and leaves the
    // tool's result as it is.
    await offerNewConnectors(request).catch((error) =>
      warn(`the tools of a new connector couldn't be offered in session ${this.#id}`, error),
    );
  }

  /**
   * Doesn't ask whether the run is current, unlike emit: usage that arrives late is still recorded
   * for the payer. The limits come last, after this usage has been handed over.
   */
  #countUsage(session: SessionRow, actor: TurnActor, request: RequestContext, usage: Usage): void {
    const { recordUsage, observeUsage } = this.#deps;
    observeUsage(request, usage);
    recordUsage({
      model: request.model.info,
      sessionId: this.#id,
      userId: actor.payer,
      mode: session.mode,
      usage,
      participant: actor.forParticipant,
    });
    this.#deps.usage.warnAboutLimits(this.#id, actor.payer);
  }

  /** Errors of the turn itself, which no reply carries yet. */
  async #showError({ error, lastAssistantId }: TurnResult): Promise<void> {
    // A reached limit gets a reply of its own. The codes in TURN_ERRORS go onto the last reply
    // instead, and without such a reply they are passed over, like other codes.
    if (error?.code === LIMIT_REACHED) {
      await this.#fail(error);
    } else if (error && lastAssistantId && TURN_ERRORS.includes(error.code)) {
      await this.#deps.repo.updateMessage(lastAssistantId, { error });
      // Only emits the end with its error; storing it was the line before.
      this.#deps.statuses.failed(this.#id, lastAssistantId, error);
    }
  }

  /** Stores the person's message with something hidden added to it. */
  async #rewrite(message: Message | null): Promise<void> {
    if (!message) return;
    this.#stayCurrent();
    // Only the parts are stored, and windows get the whole message once that has worked.
    await this.#deps.repo.updateMessage(message.id, { parts: message.parts });
    this.#deps.events.emit(this.#id, { type: "message", message });
  }

  async #note(note: string): Promise<void> {
    this.#stayCurrent();
    await this.#deps.addContextMessage(this.#id, note);
  }

  async #fail(error: MessageError): Promise<void> {
    this.#stayCurrent();
    await this.#deps.statuses.failTurn(this.#id, error);
  }

  #isCurrent(): boolean {
    return this.#deps.runs.isCurrent(this.#id, this.#signal);
  }

  /** To be called after a wait, before something is changed. */
  #stayCurrent(): void {
    // Unwinds to the catch in carryOut, which finds the run no longer current and stores neither a
    // status nor an error.
    if (!this.#isCurrent()) throw new Error("This run was let go.");
  }
}

/**
 * A code has to be listed here for #showError to put it on the last reply.
 */
const TURN_ERRORS: readonly string[] = ["max_steps", "repeating", "empty_output"];

/**
 * Sessions with a parent go without the hook before the turn, slash commands, the announcement,
 * further rounds, memory and suggestions.
 */
const isTopLevel = ({ parentSessionId }: SessionRow) => parentSessionId === null;
