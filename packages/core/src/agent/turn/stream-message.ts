/*
 * Streams one assistant reply from the model adapter into a stored message while telling watchers
 * of each step. A message is opened in the conversation first, then attempts run until one
 * succeeds, fails for good or is stopped, and closing writes the outcome. Adapter events pass
 * through one place that updates the parts, usage, stop reason and error, and those fields decide
 * whether another attempt follows. The same message and the same request serve all attempts, so a
 * retry first empties what the last one wrote.
 */
import type { RunPhase } from "@velmora/protocol/domain";
import type { Message, MessageError, StopReason, Usage } from "@velmora/protocol/messages";
import { systemClock } from "../../clock.ts";
import { messageOf } from "../../message-of.ts";
import type { ChatRequest, StreamEvent } from "../../providers/model-adapter.ts";
import { newMessage } from "../../sessions/new-message.ts";
import { type DescribedTool, toolDef } from "../../tools/agent-tool.ts";
import { hasOutput, ReplyParts } from "./reply-parts.ts";
import { retryWaitMs } from "./retry-wait.ts";
import { callableTools } from "./tool-calls.ts";
import type { PreparedRequest, TurnOptions } from "./turn-options.ts";
import { callWrittenAsText } from "./written-call.ts";

/**
 * Checked only when an event arrives, so a silent stream causes no writes.
 */
const PERSIST_INTERVAL_MS = 750;
const QUIET_AFTER_MS = 60_000;
/**
 * The silence is looked at in steps, so the quiet phase can show up to about 5 seconds after the
 * 60 are over.
 */
const QUIET_CHECK_MS = 5_000;
/** Unreadable replies are asked again only within the first attempts. */
const MALFORMED_RETRIES = 2;
/**
 * Counted over the whole reply: three empty answers in a row make two retries and then the final
 * error.
 */
const EMPTY_REPLY_RETRIES = 2;
const EMPTY_REPLY_WAIT_MS = 750;
const EMPTY_REPLY_MESSAGE =
  "The model finished without writing a reply, also when asked again. Send a message to continue, or try another model or a lower reasoning effort.";

export interface StreamedReply {
  /** As it is stored, or the empty message that was set aside. */
  readonly message: Message;
  /**
   * Kept beside the message because a detached message is handed back as it was opened, without
   * this outcome.
   */
  readonly stopReason: StopReason;
  readonly error: MessageError | null;
  /**
   * The request overflowed the context window before anything was written. The message is no longer
   * on the active branch, and can be taken up again by the next request.
   */
  readonly detached: boolean;
}

/**
 * Asks the model for one reply and writes it into the conversation as it comes. What fails on the
 * way to the model is tried again, or ends the reply with its error; only the store's failures throw.
 */
export async function streamAssistantMessage(
  options: TurnOptions,
  prepared: PreparedRequest,
  detachOnOverflow: boolean,
  setAside?: Message,
): Promise<StreamedReply> {
  const message = await openMessage(options, setAside);
  // Sent before any part, since later events refer to parts of this message by index.
  options.emit({ type: "message", message });
  const reply = new Reply(options, prepared, message);
  options.live?.(message.id, reply.parts.list);
  await reply.stream();
  return reply.close(detachOnOverflow);
}

async function openMessage(
  { repo, sessionId, model, author }: TurnOptions,
  setAside: Message | undefined,
): Promise<Message> {
  // The head is read anew because the conversation may have moved on since the message was set
  // aside. A session without a head gives a null parent.
  const parentId = (await repo.getRow(sessionId))?.headMessageId ?? null;
  if (setAside) {
    await repo.reparent(setAside.id, parentId);
    await repo.update(sessionId, { headMessageId: setAside.id });
    // The new parent has to be in the copy too, as closing sets the head back to it when the
    // message is detached again.
    return { ...setAside, parentId };
  }
  return repo.insertMessage({
    ...newMessage(sessionId, { role: "assistant", parts: [], model: model.ref }),
    parentId,
    ...(author !== undefined && { author }),
  });
}

/**
 * Holds the state of one reply across its attempts. Call stream once and then close once; close
 * relies on the outcome that the last attempt left behind.
 */
class Reply {
  readonly parts: ReplyParts;
  readonly #options: TurnOptions;
  readonly #clock: NonNullable<TurnOptions["clock"]>;
  readonly #tools: readonly DescribedTool[];
  readonly #request: ChatRequest;
  /** As it was before the first word. */
  readonly #message: Message;

  #usage: Usage | null = null;
  #stopReason: StopReason = "end";
  #error: MessageError | null = null;

  /**
   * Start of the measured duration. It moves forward when the wait in the queue ends and before
   * each retry that had to wait, so neither wait counts as model time.
   */
  #startedAt: number;
  #storedAt: number;
  #hasUnstored = false;
  /**
   * Keeps phase events paired: null is emitted only if a phase is being shown.
   */
  #showsPhase = false;
  #providerRetries = 0;
  #emptyRetries = 0;

  constructor(options: TurnOptions, prepared: PreparedRequest, message: Message) {
    this.#options = options;
    this.#clock = options.clock ?? systemClock;
    this.#tools = callableTools(options);
    // Reads the options, clock and tools, so those have to be set before it.
    this.#request = this.#requestOf(prepared);
    this.#message = message;
    this.parts = new ReplyParts(message.id, options.adapter.type, prepared.messages, options.emit);
    this.#startedAt = this.#clock.now();
    this.#storedAt = this.#startedAt;
  }

  async stream(): Promise<void> {
    let attempt = 0;
    do await this.#attempt();
    while (await this.#startsOver(attempt++));
  }

  async close(detachOnOverflow: boolean): Promise<StreamedReply> {
    const { repo, sessionId, signal, emit, live, onUsage } = this.#options;
    const { id, parentId } = this.#message;
    // A stop overrides a normal end but leaves an error standing. This comes before the written
    // call is looked for, so a stopped reply does not gain a call to run.
    if (signal.aborted && this.#stopReason !== "error") this.#stopReason = "aborted";
    this.#readWrittenCall();

    const error = this.#error;
    const nothingWritten = this.parts.list.length === 0;
    // Once anything was written the message stays on the branch with its error. Otherwise the head
    // goes back to the parent and nothing is written to the message itself.
    if (detachOnOverflow && error?.code === "context_overflow" && nothingWritten) {
      live?.(id, null);
      await repo.update(sessionId, { headMessageId: parentId });
      return { message: this.#message, stopReason: this.#stopReason, error, detached: true };
    }

    const outcome = { usage: this.#usage, stopReason: this.#stopReason, error };
    const message = { ...this.#message, parts: this.parts.copy(), ...outcome };
    // Stored before live is released and done is sent, so whoever reacts to either finds the
    // finished message in the store.
    await repo.updateMessage(id, { parts: message.parts, ...outcome });
    live?.(id, null);
    if (outcome.usage) onUsage?.(outcome.usage, id);
    emit({ type: "done", messageId: id, ...outcome });
    return { message, stopReason: outcome.stopReason, error, detached: false };
  }

  #requestOf({ messages, maxOutputTokens }: PreparedRequest): ChatRequest {
    const { model, system, temperature, effort, signal, queue } = this.#options;
    const tools = this.#tools.map(toolDef);
    return {
      model: model.modelId,
      system,
      messages,
      ...(tools.length > 0 && { tools }),
      maxOutputTokens,
      ...(temperature !== undefined && { temperature }),
      effort,
      contextLength: model.contextLength,
      signal,
      queue: {
        ...queue,
        // Takes the place of the caller's onWait from the spread above and passes each report on
        // to it. A null restarts the duration.
        onWait: (ahead) => {
          if (ahead === null) this.#startedAt = this.#clock.now();
          queue?.onWait?.(ahead);
        },
      },
    };
  }

  async #attempt(): Promise<void> {
    let heardAt = this.#clock.now();
    const endQuietWatch = this.#clock.every(QUIET_CHECK_MS, () => {
      const isQuiet = this.#clock.now() - heardAt >= QUIET_AFTER_MS;
      // Silence does not cover a phase that is already shown, such as one reported by the
      // provider.
      if (isQuiet && !this.#showsPhase) this.#showPhase("quiet");
    });
    let finished = false;
    try {
      for await (const event of this.#events()) {
        heardAt = this.#clock.now();
        this.#take(event);
        finished ||= event.type === "finish";
        // The next event is not taken until the write is done. With events every 100 ms, writes
        // come 800 ms apart.
        if (this.#hasUnstored && heardAt - this.#storedAt >= PERSIST_INTERVAL_MS) {
          await this.#storeParts();
        }
      }
    } finally {
      // Runs also when a write throws or the reply fails, so no timer goes on and no phase stays
      // on display.
      endQuietWatch();
      this.#clearPhase();
    }

    // A stopped stream may lack its finish event or any output, and neither counts as a failure
    // then.
    if (this.#options.signal.aborted) return;
    if (!finished) {
      this.#fail({
        code: "provider_offline",
        message: "The model connection ended before the reply was complete.",
        retryable: true,
      });
    } else if (!this.#error && this.#stopReason === "end" && !hasOutput(this.parts.list)) {
      // The counter goes up later, when the wait is chosen. At 0 and 1 the error can be retried;
      // at 2 it becomes final and carries the longer message.
      const retryable = this.#emptyRetries < EMPTY_REPLY_RETRIES;
      const message = retryable ? "The model sent an empty reply." : EMPTY_REPLY_MESSAGE;
      this.#fail({ code: "empty_reply", message, retryable });
    }
  }

  /** The adapter's events. Here and not around the loop, so that the store's failures get through. */
  async *#events(): AsyncIterable<StreamEvent> {
    try {
      yield* this.#options.adapter.stream(this.#request);
    } catch (error) {
      // An adapter that throws because of the stop ends the reply as aborted instead of starting a
      // retry.
      if (this.#options.signal.aborted) {
        yield { type: "finish", reason: "aborted" };
        return;
      }
      const message = messageOf(error) || "The model request failed";
      const failure = { code: "provider_error", message, retryable: true };
      yield { type: "finish", reason: "error", error: failure };
    }
  }

  #take(event: StreamEvent): void {
    switch (event.type) {
      case "phase":
        this.#showPhase(event.phase);
        break;
      case "usage":
        // A later usage event replaces the earlier one, with the duration measured up to that
        // moment.
        this.#usage = { ...event.usage, durationMs: this.#clock.now() - this.#startedAt };
        break;
      case "finish":
        this.#stopReason = event.reason;
        this.#error = event.error ?? null;
        break;
      default:
        this.#clearPhase();
        if (this.parts.add(event)) this.#hasUnstored = true;
    }
  }

  #fail(error: MessageError): void {
    this.#stopReason = "error";
    this.#error = error;
  }

  /** After a failed attempt: waits and makes ready for the next one, or answers that there is none. */
  async #startsOver(attempt: number): Promise<boolean> {
    const { signal } = this.#options;
    const error = this.#error;
    // No error means the reply is complete, and a stop rules out any further attempt.
    if (!error || signal.aborted) return false;
    if (error.code === "model_output_invalid") {
      // The attempt number includes retries made for other errors. After two of those it is 2, so
      // an unreadable reply is final even if it is the first.
      if (this.parts.list.length > 0 || attempt >= MALFORMED_RETRIES) return false;
      this.#forgetOutcome();
      return true;
    }

    const wait = this.#waitAfter(error);
    if (!wait) return false;
    // Emptied before the wait, so that nobody looks at a broken half reply while it lasts.
    await this.#empty();
    this.#showPhase("retrying", Math.min(wait.retry, 10));
    await this.#clock.sleep(wait.ms, signal);
    this.#clearPhase();
    // Has to come before the check for a stop: an error left here would make the reply close as
    // failed instead of aborted.
    this.#forgetOutcome();
    if (signal.aborted) return false;
    // Whoever opened the conversation during the wait goes on from the same empty message.
    await this.#empty();
    this.#startedAt = this.#clock.now();
    return true;
  }

  /**
   * Also counts the retry it grants, so it may be called only once for a failed attempt. A null,
   * for an error that cannot be retried or has used up its waits, leaves the counters alone.
   */
  #waitAfter(error: MessageError): { readonly ms: number; readonly retry: number } | null {
    if (!error.retryable) return null;
    if (error.code === "empty_reply") {
      return { ms: EMPTY_REPLY_WAIT_MS, retry: ++this.#emptyRetries };
    }
    const { random = Math.random } = this.#options;
    const ms = retryWaitMs(error, this.#providerRetries + 1, random());
    return ms === null ? null : { ms, retry: ++this.#providerRetries };
  }

  #forgetOutcome(): void {
    this.#error = null;
    this.#stopReason = "end";
    this.#usage = null;
  }

  /** Throws away what was streamed, for everyone who has seen it. */
  async #empty(): Promise<void> {
    // The emitted message is the one from before the first word, so clients drop their parts by
    // taking it over.
    this.parts.clear();
    await this.#storeParts();
    this.#options.emit({ type: "message", message: this.#message });
  }

  async #storeParts(): Promise<void> {
    this.#hasUnstored = false;
    this.#storedAt = this.#clock.now();
    // A copy is handed over, as the parts go on changing with later events.
    await this.#options.repo.updateMessage(this.#message.id, { parts: this.parts.copy() });
  }

  #readWrittenCall(): void {
    const { list } = this.parts;
    // Only a reply that ended normally is searched, and one that already has a real call is left
    // as it is.
    const isPlainReply = this.#stopReason === "end" && !this.#error;
    if (!isPlainReply || list.some((part) => part.type === "tool_call")) return;
    const written = callWrittenAsText(list, this.#tools);
    if (!written) return;
    this.parts.replace(written.index, written.call);
    this.#stopReason = "tool_use";
  }

  #showPhase(phase: RunPhase, retryAttempt?: number): void {
    this.#showsPhase = true;
    this.#options.emit({ type: "phase", phase, ...(retryAttempt && { retryAttempt }) });
  }

  #clearPhase(): void {
    if (!this.#showsPhase) return;
    this.#showsPhase = false;
    this.#options.emit({ type: "phase", phase: null });
  }
}
