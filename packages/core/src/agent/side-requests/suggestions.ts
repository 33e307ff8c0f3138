/*
 * Guesses a person's next message from their recent messages and the assistant's last reply.
 * suggestReply starts the work in the background and returns at once, and the result leaves as an
 * event. Each session has at most one current guess, held by its AbortController in #working; a
 * new guess, a starting turn or a discard aborts it. Sessions outside a folder, a switched-off
 * preference or a refused allowance end the work quietly before a model is asked.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { type Message, messageText } from "@velmora/protocol/messages";
import { cutText, cutToEnd } from "../../cut-text.ts";
import { template } from "../../prompts/template.ts";
import { withoutBlocked } from "../../sessions/blocked-messages.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { ChatServiceDeps, ResolvedModel } from "../ports.ts";
import type { UsageGate } from "../runs/usage-gate.ts";
import type { SubAgents } from "../sub-agents/sub-agents.ts";
import { askBeside } from "./side-question.ts";

/** How many of the person's messages the guess goes by. */
const SUGGESTION_HISTORY = 12;
/**
 * With 12 messages of 300 characters and a reply of 3,000, the quoted text stays near 6,600
 * characters however long the conversation is.
 */
const MESSAGE_CHARS = 300;
const REPLY_CHARS = 3_000;
const SUGGESTION_CHARS = 120;
const MAX_OUTPUT_TOKENS = 300;
/**
 * Includes the wait in the queue, of which the answer itself may take REQUEST_MS.
 */
const SUGGESTION_MS = 2 * 60_000;
const REQUEST_MS = 60_000;

export interface SuggestionsDeps
  extends Pick<ChatServiceDeps, "person" | "promptOverrides" | "recordUsage" | "warn"> {
  readonly repo: Pick<SessionRepo, "branch" | "getRow">;
  readonly subAgents: Pick<SubAgents, "smallModel">;
  readonly usage: Pick<UsageGate, "backgroundAllowed">;
  readonly emit: (sessionId: string, event: RunEvent) => void;
}

/** Guesses what the person will write next, until they do. Nobody waits for it. */
export class Suggestions implements SessionMemory {
  readonly #deps: SuggestionsDeps;
  /** The guesses that are being worked out, by session. */
  readonly #working = new Map<string, AbortController>();

  constructor(deps: SuggestionsDeps) {
    this.#deps = deps;
  }

  /** To be called when a turn has ended well. Only work in a folder gets suggestions. */
  suggestReply(sessionId: string, model: ResolvedModel): void {
    const { emit, warn } = this.#deps;
    // An older guess goes by a conversation that has since moved on, so it is aborted before the
    // new one is registered.
    this.#abort(sessionId);
    const controller = new AbortController();
    const { signal } = controller;
    this.#working.set(sessionId, controller);
    this.#guess(sessionId, model, signal)
      .then((text) => {
        // The abort may come after the model has answered, so the signal is looked at again before
        // the text is shown.
        if (text && !signal.aborted) emit(sessionId, { type: "suggestion", text });
      })
      .catch((error) => {
        // An aborted request is expected to fail, and that is not worth a warning.
        if (!signal.aborted) warn("suggesting a reply failed", error);
      })
      .finally(() => {
        // An aborted guess can settle after its successor has started. Without this comparison it
        // would delete the newer controller, and the next turn could no longer abort that guess.
        if (this.#working.get(sessionId) === controller) this.#working.delete(sessionId);
      });
  }

  turnStarting(sessionId: string): void {
    this.#abort(sessionId);
  }

  discard(sessionId: string): void {
    this.#abort(sessionId);
  }

  #abort(sessionId: string): void {
    this.#working.get(sessionId)?.abort();
    this.#working.delete(sessionId);
  }

  async #guess(
    sessionId: string,
    model: ResolvedModel,
    signal: AbortSignal,
  ): Promise<string | null> {
    const { repo, person, subAgents, usage, promptOverrides, recordUsage } = this.#deps;
    const session = await repo.getRow(sessionId);
    if (!session || !worksInFolder(session)) return null;
    const { prefs } = await person(session.userId);
    if (!prefs.code.suggestions) return null;
    // The question is built before the allowance is checked, so a conversation with nothing to go
    // by never gets that far.
    const user = questionAbout(withoutBlocked((await repo.branch(sessionId)).messages));
    if (user === null || !(await usage.backgroundAllowed(session.userId))) return null;

    const small = await subAgents.smallModel(model.info.ref, session.userId);
    const question = {
      system: template("suggestion", promptOverrides()),
      user,
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      priority: "background",
      requestMs: REQUEST_MS,
      timeoutMs: SUGGESTION_MS,
      signal,
    } as const;
    // Without a small model the session's own one is asked.
    return sanitizeSuggestion(await askBeside(session, small ?? model, question, recordUsage));
  }
}

/**
 * Code mode counts as work in a folder even when no workspace is set.
 */
const worksInFolder = (session: SessionRow) =>
  !isTemporary(session) && (session.mode === "code" || session.workspaceId !== null);

/** Null while one of the two hasn't said anything yet. */
function questionAbout(messages: readonly Message[]): string | null {
  const texts = (wanted: readonly Message[]) =>
    wanted.map(({ parts }) => messageText(parts).trim()).filter((text) => text !== "");
  // Blank messages are dropped before the slice, so attachments without text don't use up any of
  // the 12 places.
  const persons = texts(
    messages.filter(({ role, kind }) => role === "user" && kind === "normal"),
  ).slice(-SUGGESTION_HISTORY);
  // A last message made of tool calls alone has no text and is passed over for the one before it.
  const reply = texts(messages.filter(({ role }) => role === "assistant")).at(-1);
  if (persons.length === 0 || reply === undefined) return null;
  // Line breaks in the person's messages become spaces, so each stays one list item.
  return [
    "The person's messages so far, oldest first:",
    ...persons.map((text) => `- ${cutText(text.replace(/\s+/g, " "), MESSAGE_CHARS)}`),
    "",
    "The assistant's last reply:",
    cutToEnd(reply, REPLY_CHARS),
  ].join("\n");
}

/** Null when the model's answer is no message that the person could send. */
export function sanitizeSuggestion(answer: string): string | null {
  const [line = ""] = answer.split("\n").filter((line) => line.trim() !== "");
  const text = line.replace(/^[\s"'`“”„‘’‚]+/, "").replace(/[\s"'`“”„‘’‚]+$/, "");
  // Too long a line is refused, since half a message is nothing to send. "NONE." counts as no
  // suggestion, but "None of these" passes because the pattern must match the whole text.
  return text === "" || /^none\.?$/i.test(text) || text.length > SUGGESTION_CHARS ? null : text;
}
