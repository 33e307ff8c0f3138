/*
 * Measures how much of the context window a conversation takes, and replaces its older messages
 * with a summary when asked. autoCompact serves a running turn: it keeps the newest messages and
 * turns a failure into a note for the model, while compactNow does the work by choosing the cut,
 * having the summary message built and storing it in the message tree. measure has to run before
 * observeUsage, because it leaves the size it weighed in request.last for the provider's report to
 * be compared with. Two things are shared between calls: a calibration by model ref, and the last
 * answered request by session, which is dropped when a summary is stored.
 */
import type { ContextUsage, RunEvent } from "@velmora/protocol/domain";
import type { ContextPart, Message, Usage } from "@velmora/protocol/messages";
import { messageOf } from "../../message-of.ts";
import type { SystemSnapshot } from "../../prompts/system-snapshot.ts";
import { renderNote } from "../../prompts/template.ts";
import { afterCompaction, announcedState } from "../../prompts/turn-note.ts";
import { newMessage } from "../../sessions/new-message.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { requireSession } from "../chat/require-session.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import { Calibration } from "../context/calibration.ts";
import { type RoomBudgets, roomBudgets } from "../context/context-room.ts";
import {
  type AnsweredRequest,
  contextUsage,
  messageChars,
  requestChars,
  requestSize,
} from "../context/context-size.ts";
import type { RequestContext } from "../context/request-context.ts";
import type { RequestFrames } from "../context/request-frame.ts";
import { capToolResults, tailStart } from "../context/shrink-history.ts";
import { snapshotFacts } from "../context/snapshot-facts.ts";
import type { ModelSource, ResolvedModel } from "../ports.ts";
import { carriedReference } from "./carried-reference.ts";
import { type CarriedStateDeps, carriedState, isCommand } from "./carried-state.ts";
import { handoffForSummarizer, handoffOf, renderHandoff, splitHandoff } from "./summary-handoff.ts";
import { renderState } from "./summary-transcript.ts";
import { type SummaryOptions, type WriteSummaryDeps, writeSummary } from "./write-summary.ts";

export interface CompactionDeps extends CarriedStateDeps, WriteSummaryDeps {
  readonly repo: Pick<
    SessionRepo,
    | "branch"
    | "currentTurn"
    | "getMessage"
    | "getRow"
    | "history"
    | "insertMessage"
    | "path"
    | "reparent"
  >;
  readonly models: Pick<ModelSource, "resolve">;
  /** The ref of the model for sessions that name none. */
  readonly defaultModel: (session: SessionRow) => string | null;
  readonly requestContext: RequestFrames["requestContext"];
  readonly storedSnapshot: (sessionId: string) => Promise<SystemSnapshot | null>;
  readonly forModel: (request: RequestContext) => Promise<Message[]>;

  readonly addContextMessage: (sessionId: string, text: string) => Promise<void>;
  /** The session's last context usage no longer holds. */
  readonly forgetContext: (sessionId: string) => void;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  /** Whether the run with this signal still has the session. */
  readonly isCurrent: (sessionId: string, signal: AbortSignal) => boolean;
}

/**
 * The caller can't pass emit, because compactNow supplies one that falls silent once the run has
 * lost the session.
 */
export interface CompactOptions extends Omit<SummaryOptions, "emit"> {
  /** How much of the newest messages stays; without it, all are summarized. */
  readonly tail?: Pick<RoomBudgets, "resultChars" | "tailChars"> | undefined;
}

/**
 * Compared with request.futileCompactions, which is only read here; whoever runs the steps has to
 * keep that count.
 */
const MAX_FUTILE_COMPACTIONS = 8;
/** Exact counts cost a request, so they are asked for only this near to the threshold. */
const COUNT_WITHIN = 0.15;
/**
 * A count that takes longer is given up, and the estimate is used in its place.
 */
const COUNT_TIMEOUT_MS = 5_000;
/**
 * Looking at an idle session has no run whose signal could end it, so it gets a deadline of its
 * own.
 */
const POPOVER_TIMEOUT_MS = 10_000;
/** The summary after which the model is told to keep notes, and how many later again. */
const NOTES_HINT_AFTER = 3;
/**
 * Together with the first hint at 3 this gives 8, 13, 18 and so on.
 */
const NOTES_HINT_EVERY = 5;

/** A step that fills the window again and again would have the conversation summarized for ever. */
export class ContextLoopError extends Error {
  override readonly name = "ContextLoopError";

  constructor(compactions: number) {
    super(
      `This step doesn't fit the model's context window: the conversation was summarized ${compactions} times in a row and the very next step filled the window each time. It stopped so it doesn't go around again. Raise the model's context length (Settings › Admin › Models), or send a smaller step.`,
    );
  }
}

/** Knows how full the context window is, and summarizes conversations that outgrow it. */
export class Compaction implements SessionMemory {
  readonly #deps: CompactionDeps;
  /**
   * Shared by all sessions and kept by model ref, so what one conversation teaches about a model
   * improves the estimates of the others.
   */
  readonly #calibration = new Calibration();
  /** By session. */
  readonly #answered = new Map<string, AnsweredRequest>();

  constructor(deps: CompactionDeps) {
    this.#deps = deps;
  }

  /**
   * Estimates from the number of characters first, and asks the provider only when the answer
   * could decide whether the threshold is crossed. Being an arrow property, it keeps its `this`
   * when it is handed on as a plain function, as the other public ones do.
   */
  readonly measure = async (
    request: RequestContext,
    messages: readonly Message[],
    mayAskProvider = true,
  ): Promise<ContextUsage> => {
    const { model, threshold } = request;
    const size = requestSize(request.system, request.toolDefs, messages);
    let usage = this.#usage(request, { size, messages });
    // With a threshold of 10,000 this holds from 8,500 to 11,500.
    const isNear = Math.abs(usage.used - threshold) <= threshold * COUNT_WITHIN;
    if (mayAskProvider && isNear) {
      const exact = await countTokens(request, messages);
      // observe answers whether the count is plausible for this many characters. A count that is
      // missing, zero or implausible leaves the estimate as it was.
      if (exact && this.#calibration.observe(model.info.ref, requestChars(size), exact)) {
        usage = this.#usage(request, { size, messages }, exact);
      }
    }
    // Written even when the result is only an estimate, since observeUsage falls back on this
    // number.
    request.last = { size, messages, used: usage.used };
    return usage;
  };

  /** Learns from what the provider reports of a reply. */
  readonly observeUsage = (request: RequestContext, usage: Usage): void => {
    const { last, model, sessionId, signal } = request;
    // Without a measured request there are no characters to hold the reported tokens against.
    if (!last) return;
    const chars = requestChars(last.size);
    // Set before #usage runs below, so the usage that is emitted already builds on this answer.
    this.#answered.set(sessionId, { chars, lastMessageId: last.messages.at(-1)?.id });
    // Tokens read from or written to a cache are part of the request too, and are added because
    // they can be reported apart from the input.
    const input = usage.input + (usage.cacheRead ?? 0) + (usage.cacheWrite ?? 0);
    const isPlausible = this.#calibration.observe(model.info.ref, chars, input);
    // The reply is part of the next request, so its output counts. With 12,000 measured, an input
    // of 20 is implausible and an output of 30 gives 12,030.
    const exact = (isPlausible ? input : last.used) + usage.output;
    const context = this.#usage(request, last, exact);
    // The calibration has learned from the report by now; only the event depends on whether the
    // run still has the session.
    if (this.#deps.isCurrent(sessionId, signal)) {
      this.#deps.emit(sessionId, { type: "context", context });
    }
  };

  /** For people who look at an idle session; null without a model that works. */
  readonly contextUsage = async (sessionId: string): Promise<ContextUsage | null> => {
    const { repo, models, defaultModel, requestContext, forModel } = this.#deps;
    const session = await requireSession(repo, sessionId);
    const ref = session.model ?? defaultModel(session);
    // A model that can't be resolved is treated like no model at all, so a broken setting gives
    // null and not an error.
    const model = ref && (await models.resolve(ref, session.userId).catch(() => null));
    if (!model) return null;
    const signal = AbortSignal.timeout(POPOVER_TIMEOUT_MS);
    const request = await requestContext(session, model, signal, false);
    // The provider isn't asked, so that looking at a session doesn't cost a request.
    return this.measure(request, await forModel(request), false);
  };

  /** Answers whether it summarized. A failure is told to the model, and never ends the turn. */
  readonly autoCompact = async (request: RequestContext): Promise<boolean> => {
    const { sessionId, signal, threshold, fixedTokens, futileCompactions } = request;
    // Thrown outside the try, so it reaches the caller; inside, it would become one more note and
    // the loop would go on.
    if (futileCompactions >= MAX_FUTILE_COMPACTIONS) throw new ContextLoopError(futileCompactions);
    // Only what the threshold leaves after the fixed tokens can be shared out between the kept
    // messages and the summary.
    const tail = roomBudgets(threshold - fixedTokens);
    const { summaryTokens } = tail;
    try {
      const options = { signal, current: request.model, tail, summaryTokens };
      // Having nothing to summarize is no failure: no note is added and compactionFailed stays as
      // it is.
      if (!(await this.compactNow(sessionId, options))) return false;
      request.compactions++;
      await this.#hintNotes(request);
      return true;
    } catch (error) {
      // A run that was stopped leaves no trace, neither the flag nor a note.
      if (signal.aborted) return false;
      // The flag lives on the request object, where code that prepares the run's later steps can
      // see it.
      request.compactionFailed = true;
      const reason = messageOf(error);
      await this.#deps.addContextMessage(
        sessionId,
        `The conversation could not be summarized (${reason}). Older tool results are left out of what the model sees for the rest of this turn.`,
      );
      return false;
    }
  };

  /** Puts a summary in the place of the older messages; false when there is nothing new to tell. */
  readonly compactNow = async (sessionId: string, options: CompactOptions): Promise<boolean> => {
    const { repo, isCurrent } = this.#deps;
    const session = await requireSession(repo, sessionId);
    const history = await repo.history(sessionId);
    // An index into the history: what lies before it is summarized, what lies from it on is kept.
    const start = keptFrom(history, options.tail);
    const summarized = history.slice(0, start);
    // This is also true for an empty list. It keeps a summary from being summarized again with
    // nothing added to it.
    if (summarized.every(({ kind }) => kind === "compaction_summary")) return false;

    const emit = (event: RunEvent) => {
      if (isCurrent(sessionId, options.signal)) this.#deps.emit(sessionId, event);
    };
    emit({ type: "compacting", active: true });
    try {
      const kept = history.slice(start);
      const summary = await this.#summaryOf(session, summarized, kept, { ...options, emit });
      await this.#store(summary, options.signal);
      return true;
    } finally {
      // Runs after a failure as well, so whoever was told that compacting began is also told that
      // it ended, as long as the run has the session.
      emit({ type: "compacting", active: false });
    }
  };

  discard(sessionId: string): void {
    this.#answered.delete(sessionId);
  }

  /**
   * Builds the message but stores nothing, so a failure or a stop up to here leaves the
   * conversation untouched.
   */
  async #summaryOf(
    session: SessionRow,
    summarized: readonly Message[],
    kept: readonly Message[],
    options: SummaryOptions,
  ): Promise<Omit<Message, "createdAt">> {
    const state = renderState(await carriedState(this.#deps, session, summarized, kept));
    // The newest earlier summary is enough, because each one takes over the handoff of the one
    // before.
    const earlier = handoffOf(summarized.findLast(({ kind }) => kind === "compaction_summary"));
    const written = await writeSummary(
      this.#deps,
      this.#calibration,
      session,
      summarized,
      joined(state, earlier && handoffForSummarizer(earlier)),
      options,
    );
    const { summary, handoff: newest } = splitHandoff(written.text);
    // A new handoff replaces the earlier one as a whole; when the model wrote none, the earlier
    // one lives on.
    const handoff = newest ?? earlier;
    // This is empty when there is neither state nor handoff, and then the heading below is left
    // out too.
    const carried = joined(state, handoff && renderHandoff(handoff));
    const text = joined(
      "This conversation was compacted. Summary of everything before this point:",
      summary,
      carried && `## Carried over verbatim\n\n${carried}`,
    );
    const note = await this.#afterCompaction(session, summarized, options.current);
    const chars = (parts: Message["parts"]) => messageChars({ parts });
    const before = summarized.reduce((total, { parts }) => total + chars(parts), 0);
    // Measured without the notice, because the notice holds the very number that is being worked
    // out.
    const parts: Message["parts"] = [{ type: "text", text }, note];
    const charsPerToken = this.#calibration.charsPerToken(options.current.info.ref);
    // For example, 40,000 characters replaced by 4,000 at 4 to a token save 9,000 tokens. A
    // summary longer than its source saves 0, not less.
    const saved = Math.max(0, Math.round((before - chars(parts)) / charsPerToken));
    // The last summarized message is both the end of what the summary covers and its parent, and
    // #store relies on that parent to find what comes next.
    const through = summarized.at(-1)?.id ?? null;
    return {
      ...newMessage(session.id, {
        role: "user",
        kind: "compaction_summary",
        parts: [
          { type: "text", text },
          { ...note, notice: { kind: "compaction", saved } },
        ],
        model: written.model,
        summarizesThroughId: through,
      }),
      parentId: through,
    };
  }

  async #afterCompaction(
    session: SessionRow,
    summarized: readonly Message[],
    { info }: ResolvedModel,
  ): Promise<ContextPart> {
    const snapshot = await this.#deps.storedSnapshot(session.id);
    // Without a stored snapshot only what the messages themselves announced is known.
    const told = snapshot ? snapshotFacts(snapshot) : {};
    // Announced state is spread after the snapshot's facts, so a later change such as a new date
    // wins over the older value.
    return afterCompaction(
      {
        ...carriedReference(summarized),
        state: { ...told, ...announcedState(summarized) },
        models: new Map([[info.ref, info.displayName]]),
      },
      this.#deps.promptOverrides(),
    );
  }

  /**
   * Puts the summary between the last summarized message and its successor. With A, B, C and a
   * summary S of A and B, S becomes a child of B and C is moved under S.
   */
  async #store(summary: Omit<Message, "createdAt">, signal: AbortSignal): Promise<void> {
    const { repo, emit, forgetContext } = this.#deps;
    const { sessionId, parentId } = summary;
    // Notes may have come since; whatever follows what was summarized now follows the summary.
    const { headMessageId } = await requireSession(repo, sessionId);
    // Read again from the present head, because messages can be added during the long wait for the
    // summary.
    const branch = await repo.path(headMessageId, true);
    const next = branch.find((message) => message.parentId === parentId);
    // The session may belong to another turn by now.
    if (signal.aborted) throw new Error("Compaction was stopped");
    // With no successor the summary itself becomes the head; otherwise the head stays at the end
    // of the messages that follow.
    const message = await repo.insertMessage(summary, { setHead: next === undefined });
    if (next) await repo.reparent(next.id, message.id);
    // The last answered request still contained the messages that are now replaced, so its size
    // would mislead the next estimate.
    this.#answered.delete(sessionId);
    forgetContext(sessionId);
    // Sent first, because the next event refers to this message by its id.
    emit(sessionId, { type: "message", message });
    emit(sessionId, { type: "compacted", summaryMessageId: message.id });
  }

  /** After many summaries, notes of its own keep what the model needs better than one more. */
  async #hintNotes({ sessionId, tools }: RequestContext): Promise<void> {
    const names = tools.map(({ name }) => name);
    if (!names.includes("Write")) return;
    const { repo, addContextMessage, promptOverrides } = this.#deps;
    // Counted over the branch, since the history begins at the newest summary and would hold just
    // that one.
    const { messages } = await repo.branch(sessionId);
    const count = messages.filter(({ kind }) => kind === "compaction_summary").length;
    // Counts of 3, 8 and 13 pass; 4 to 7 leave a remainder of 1 to 4 and return here.
    if (count < NOTES_HINT_AFTER || (count - NOTES_HINT_AFTER) % NOTES_HINT_EVERY !== 0) return;
    const vars = { count: String(count) };
    const note = renderNote("notes/many-compactions", vars, promptOverrides(), names);
    await addContextMessage(sessionId, note);
  }

  /**
   * Brings an estimate and a known count into the same form; exact is left undefined for an
   * estimate.
   */
  #usage(
    { sessionId, model, threshold }: RequestContext,
    { size, messages }: Pick<NonNullable<RequestContext["last"]>, "size" | "messages">,
    exact?: number,
  ): ContextUsage {
    const { ref } = model.info;
    return contextUsage(size, messages, {
      model: ref,
      charsPerToken: this.#calibration.charsPerToken(ref),
      limit: this.#deps.windows.lengthOf(model.info),
      threshold,
      exact,
      answered: this.#answered.get(sessionId),
    });
  }
}

/** Where the messages begin that aren't summarized. */
function keptFrom(history: readonly Message[], tail: CompactOptions["tail"]): number {
  // A person's last message without a reply must stay a message, or the model would find it only
  // inside the summary.
  const waiting = isUnanswered(history.at(-1)) ? 1 : 0;
  if (!tail) return history.length - waiting;
  // Tool results are capped before the tail is weighed, so one huge result doesn't use up the room
  // of the others. The index is then applied to the uncapped history, so capping has to keep the
  // number and order of messages.
  return tailStart(capToolResults(history, tail.resultChars), tail.tailChars, waiting);
}

function isUnanswered(last: Message | undefined): boolean {
  // Summaries have the role user as well, but nobody waits for an answer to them.
  if (last?.role !== "user" || last.kind === "compaction_summary") return false;
  return !isCommand(last);
}

/** The provider's own count of a request, or null when it has none in time. */
async function countTokens(
  { model, system, toolDefs, maxOutputTokens, signal }: RequestContext,
  messages: readonly Message[],
): Promise<number | null> {
  const { adapter, info } = model;
  if (!adapter.countTokens) return null;
  const count = adapter.countTokens({
    model: info.modelId,
    system,
    messages,
    ...(toolDefs.length > 0 && { tools: toolDefs }),
    maxOutputTokens,
    contextLength: info.contextLength,
    signal: AbortSignal.any([signal, AbortSignal.timeout(COUNT_TIMEOUT_MS)]),
  });
  // A timeout, a stop and an error from the provider all end as null, so counting can't fail a
  // turn.
  return count.catch(() => null);
}

/**
 * Leaves out null and empty texts, so a missing section doesn't leave blank lines behind; with
 * nothing left the result is an empty string.
 */
const joined = (...texts: readonly (string | null)[]) =>
  texts.filter((text) => text !== null && text !== "").join("\n\n");
