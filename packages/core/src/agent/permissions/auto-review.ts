/*
 * Decides whether a tool call in auto mode runs, is refused, is sent another way or goes to the
 * person. A call passes a check of the earlier blocks, then, unless a guest asked, a quick check
 * that may approve it at once, and then a model that reads the conversation and replies with a
 * verdict. The verdict becomes the answer and updates the block counts, which are kept by asker
 * and decide whether the next call is reviewed at all. Errors while the review is prepared or made
 * become a question to the person, and a stopped run becomes a denial.
 */
import { accountParticipant, parsePeerModelRef } from "@velmora/protocol/coop";
import type { Message } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import { messageOf } from "../../message-of.ts";
import type { JudgedCall } from "../../permissions/permission-decision.ts";
import { reviewInput } from "../../permissions/review-input.ts";
import {
  BLOCKS_IN_A_ROW,
  BLOCKS_TOTAL,
  parseVerdict,
  type ReviewVerdict,
  reviewLeniency,
} from "../../permissions/review-verdict.ts";
import { render, template } from "../../prompts/template.ts";
import { withoutBlocked } from "../../sessions/blocked-messages.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import { requireSession } from "../chat/require-session.ts";
import { isSubagent } from "../chat/session-kinds.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { SessionModels } from "../chat/session-models.ts";
import { STOPPED } from "../people/interactions.ts";
import type { ChatServiceDeps, ResolvedModel } from "../ports.ts";
import { collectText } from "../side-requests/collect-text.ts";
import type { ToolServices } from "../tool-services.ts";
import type { Judge } from "./call-judge.ts";
import { type GuestReview, guestReview } from "./guest-review.ts";
import { compareWithReviewer, type QuickCheck, quickCheck } from "./quick-check.ts";

const MAX_OUTPUT_TOKENS = 400;
/**
 * Ten minutes, or 600,000 ms, for the model request as a whole; `REQUEST_MS` is the separate limit
 * given to the queue.
 */
const REVIEW_MS = 10 * 60_000;
const REQUEST_MS = 90_000;

export interface AutoReviewDeps
  extends Pick<ChatServiceDeps, "coop" | "models" | "promptOverrides" | "recordUsage" | "warn"> {
  readonly repo: Pick<SessionRepo, "branch" | "getRow">;
  readonly sessionModels: Pick<SessionModels, "modelRef">;
  readonly decisions: ToolServices["decisions"];
}

export interface ReviewRequest {
  readonly judge: Judge;
  readonly call: JudgedCall;
  /** Where the call stands in the conversation. */
  readonly place: CallPlace;
  /** Why the call is reviewed. */
  readonly reason: string;
  readonly signal: AbortSignal;
}

export interface CallPlace {
  readonly messageId: string;
  readonly callId: string;
}

export type ReviewAnswer =
  | { readonly behavior: "allow" }
  /** `reason` is for the person, who decides. */
  | { readonly behavior: "ask"; readonly reason: string }
  /** A less intrusive way to the same result; may be empty. */
  | { readonly behavior: "redirect"; readonly way: string }
  /** `message` tells the model. */
  | { readonly behavior: "deny"; readonly message: string };

/** Blocked actions: those since the last one that was allowed, and all. */
interface Blocks {
  /**
   * An allowed action sets this back to 0 but leaves `total` as it is; the person's approval
   * clears both.
   */
  readonly row: number;
  readonly total: number;
}

/**
 * Shared by all askers without an entry, so it must not be changed: updates store a new object
 * instead.
 */
const NO_BLOCKS: Blocks = { row: 0, total: 0 };

/**
 * Auto mode's reviewer: the session's own model judges a call by what the person asked for. Where
 * it can't, or has blocked too much, the person decides.
 */
export class AutoReview implements SessionMemory {
  readonly #deps: AutoReviewDeps;
  /** By the session whose person is asked. */
  readonly #blocks = new Map<string, Blocks>();

  constructor(deps: AutoReviewDeps) {
    this.#deps = deps;
  }

  /**
   * The pause comes first, so a paused asker costs no model request. Counts change only for an
   * allowed or blocked call; a question, a redirect or a failure leaves them alone.
   */
  async review(request: ReviewRequest): Promise<ReviewAnswer> {
    const { judge, reason, signal } = request;
    const paused = this.#pause(judge.asker);
    if (paused) return { behavior: "ask", reason: `${paused}. ${reason}` };

    const { coop, decisions } = this.#deps;
    const guest = judge.isGuest ? guestReview(judge.session, judge.actor, coop) : null;
    // Stays null for guests, whose calls always go to the full reviewer, and then nothing is
    // compared either.
    let check: QuickCheck | null = null;
    let reply: string;
    try {
      const input = await this.#input(request, guest);
      check = guest ? null : await quickCheck(decisions, input, signal);
      // Ends before a model is looked up, and sets the row back just as the reviewer's own
      // approval does.
      if (check?.approved) return this.#allowed(judge.asker);
      const ref = await this.#modelRef(judge);
      if (guest && parsePeerModelRef(ref)) {
        const hosts = `Auto mode checks guests’ actions with the host’s own model, and this session’s is a guest’s.`;
        return { behavior: "ask", reason: `${hosts} ${reason}` };
      }
      reply = await this.#ask(judge.session, ref, input, guest, signal);
    } catch (error) {
      // A stop also arrives here as an error, so it's checked first; otherwise the person would
      // get a card for a reply that they ended. The time limit in `#ask` doesn't abort this
      // signal, so running out of time does lead to a card.
      if (signal.aborted) return STOPPED;
      const problem = `Auto mode couldn't check this action (${messageOf(error)}).`;
      return { behavior: "ask", reason: `${problem} ${reason}` };
    }
    // The run may have been stopped while the reply still came in whole. Without this check its
    // verdict would be counted and acted on.
    if (signal.aborted) return STOPPED;

    const verdict = parseVerdict(reply);
    if (!verdict) {
      return {
        behavior: "ask",
        reason: `Auto mode couldn't read its reviewer's answer. ${reason}`,
      };
    }
    // What the two disagree on is kept for admins, with the action itself.
    if (check && !isTemporary(judge.session)) this.#compare(check, request.call, verdict);
    return this.#answer(judge.asker, verdict, reason);
  }

  /** The person is here and decides, so the reviewer may block anew. */
  personApproved(asker: string): void {
    // Drops the total too, unlike `#allowed`, so the asker starts again from nothing.
    this.#blocks.delete(asker);
  }

  discard(sessionId: string): void {
    this.#blocks.delete(sessionId);
  }

  /** Why the person has to decide without the reviewer, or undefined. */
  #pause(asker: string): string | undefined {
    // The total catches what the row can't: with blocks and approvals in turn the row never gets
    // past 1, while the total keeps growing.
    const { row, total } = this.#blocks.get(asker) ?? NO_BLOCKS;
    if (row >= BLOCKS_IN_A_ROW) return `Auto mode paused after ${row} blocked actions in a row`;
    if (total >= BLOCKS_TOTAL) return `Auto mode paused after ${total} blocked actions`;
    return undefined;
  }

  async #input({ judge, call, place, reason }: ReviewRequest, guest: GuestReview | null) {
    const { session, asker, context } = judge;
    const all = await this.#before(place, asker);
    // Where nobody is named, every message counts as the person's: a guest's would allow things.
    const conversation = guest ? all : all.filter(isWrittenBy(session.userId));
    // A subagent's call stands in its own session, while the person's wishes stand in the asker's,
    // so the reviewer gets both histories.
    const agent = isSubagent(session) ? await this.#before(place, session.id) : undefined;
    return reviewInput({
      ...{ conversation, call, reason, cwd: context.cwd },
      ...(agent && { agent }),
      ...(guest && { authors: guest.authors }),
    });
  }

  /** A reply is stored before its calls run: the one in question hasn't, nor have those after it. */
  async #before({ messageId, callId }: CallPlace, sessionId: string): Promise<Message[]> {
    const { messages } = await this.#deps.repo.branch(sessionId);
    return withoutBlocked(messages).map((message) => {
      // Other messages pass unchanged, so a branch that doesn't hold this message comes back
      // uncut.
      if (message.id !== messageId) return message;
      const call = message.parts.findIndex(
        (part) => part.type === "tool_call" && part.id === callId,
      );
      // With a text, call A and call B as parts, and B in question, the index is 2: the text and A
      // remain. The copy leaves the loaded message as it was.
      return { ...message, parts: message.parts.slice(0, call) };
    });
  }

  async #modelRef({ session, asker }: Judge): Promise<string> {
    const { repo, sessionModels } = this.#deps;
    // The session's own choice goes first, then whatever model the asker's session resolves to.
    // With neither, the error is caught in `review` and the person decides.
    const ref = session.model ?? (await sessionModels.modelRef(await requireSession(repo, asker)));
    if (ref === null) throw new Error("no model");
    return ref;
  }

  async #ask(
    session: SessionRow,
    ref: string,
    user: string,
    guest: GuestReview | null,
    signal: AbortSignal,
  ): Promise<string> {
    const { models, recordUsage } = this.#deps;
    const model = await models.resolve(ref, session.userId);
    return collectText(model, {
      system: [{ text: this.#instructions(model, guest) }],
      user,
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      signal: AbortSignal.any([signal, AbortSignal.timeout(REVIEW_MS)]),
      queue: { priority: "urgent", timeoutMs: REQUEST_MS },
      // The review's usage is recorded under the reviewed session and its user, like that of the
      // session's own replies.
      onUsage: (usage) =>
        recordUsage({
          model: model.info,
          sessionId: session.id,
          userId: session.userId,
          mode: session.mode,
          usage,
        }),
    });
  }

  #instructions({ adapter }: ResolvedModel, guest: GuestReview | null): string {
    // Read for each review, so a changed prompt holds from the next call on.
    const overrides = this.#deps.promptOverrides();
    const leniency = reviewLeniency(adapter.type);
    const system = render(template("auto-mode", overrides), { leniency });
    if (!guest) return system;
    // The names go into a prompt that is built with tags, so tags within a name are escaped to
    // remain plain text.
    const people = { host: escapeTags(guest.host), guest: escapeTags(guest.guest) };
    return `${system}\n${render(template("auto-mode-coop", overrides), people)}`;
  }

  #compare(check: QuickCheck, call: JudgedCall, verdict: ReviewVerdict): void {
    const { decisions, warn } = this.#deps;
    // Not awaited, so the comparison doesn't hold up the call; a failure ends in a warning and
    // leaves the verdict as it is.
    compareWithReviewer(decisions, check, call, verdict).catch((error) =>
      warn("comparing a quick check with Auto mode's reviewer failed", error),
    );
  }

  #answer(asker: string, verdict: ReviewVerdict, reason: string): ReviewAnswer {
    switch (verdict.decision) {
      case "allow":
        return this.#allowed(asker);
      case "ask": {
        // With the reason "publish it?" the card begins "Auto mode wants your OK: publish it?",
        // and without one "Auto mode wants your OK."
        const wish = verdict.reason ? `: ${verdict.reason}` : ".";
        return { behavior: "ask", reason: `Auto mode wants your OK${wish} ${reason}` };
      }
      case "redirect":
        return { behavior: "redirect", way: sentence(verdict.reason) };
      case "block": {
        const { row, total } = this.#blocks.get(asker) ?? NO_BLOCKS;
        this.#blocks.set(asker, { row: row + 1, total: total + 1 });
        const message = `Auto mode blocked this action: ${verdict.reason} Don't reach the same result another way. Take a safer approach; if the task can't be done without it, ask the person now (AskUser where you have it) whether to allow it and why, and keep working on the rest.`;
        return { behavior: "deny", message };
      }
    }
  }

  #allowed(asker: string): ReviewAnswer {
    const { total } = this.#blocks.get(asker) ?? NO_BLOCKS;
    // From a row of 2 and a total of 2 this goes to 0 and 2, and one more block then gives 1 and
    // 3.
    this.#blocks.set(asker, { row: 0, total });
    return { behavior: "allow" };
  }
}

/** Leaves out what guests of a shared session wrote. */
function isWrittenBy(userId: string | null): (message: Message) => boolean {
  // Without a user id there is no name to compare with, so only messages without an author pass.
  const person = userId === null ? undefined : accountParticipant(userId);
  return ({ author }) => author === undefined || author === person;
}

/** The text with a full stop, unless it ends a sentence already. */
const sentence = (text: string) => (text === "" || /[.!?…]$/.test(text) ? text : `${text}.`);
