/**
 * What a report tells of one conversation: how it began, its latest summary and as much of its end
 * as there is room for.
 */
import { setImmediate as othersTurn } from "node:timers/promises";
import type { SessionSummary, SessionUsage, Todo } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import type { ReportChat, ReportMessage } from "@velmora/protocol/report-chat";
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import { cutText } from "../../cut-text.ts";
import { type PrivateWords, scrubSecrets } from "../redaction/scrub-secrets.ts";
import { FULL, numbersOf, reportMessage, SHORT } from "./report-message.ts";
import { attachSubAgents, type ReadSubAgent } from "./sub-agents.ts";

export interface ChatFacts {
  readonly session: Omit<SessionSummary, "coop"> & { readonly coop: boolean };
  /** The type of the model's provider. */
  readonly provider: string | undefined;
  readonly workspace: { readonly name: string; readonly kind: string } | undefined;
  readonly todos: readonly Todo[];
  readonly usage: SessionUsage | undefined;
  /** From the first to the last of the active branch. */
  readonly messages: readonly Message[];
  /**
   * May reject or answer undefined; the call then stays in the excerpt without a child.
   */
  readonly child: ReadSubAgent;
  readonly words: PrivateWords;
  /**
   * For the messages and what is attached of sub-agents, not for the session's own facts.
   * CHAT_BUDGET if it isn't given.
   */
  readonly budgetBytes?: number;
}

/** The rest of what the collector takes is for what stands around the messages. */
const CHAT_BUDGET = REPORT_LIMITS.chatBytes - 200_000;
/** More make a report that the collector refuses. */
const MAX_MESSAGES = 4000;
/** The beginning, which is always offered a place. */
const HEAD_MESSAGES = 3;

/**
 * Renders every message with the full caps first, since only their sizes tell whether the whole
 * chat fits. Then it chooses messages, attaches sub-agents in what room is left, and puts the
 * chosen ones back into the order of the chat.
 */
export async function buildChatExcerpt(facts: ChatFacts): Promise<ReportChat> {
  const { messages, child, words, budgetBytes = CHAT_BUDGET } = facts;
  const whole: Sized[] = [];
  for (const [index, message] of messages.entries()) {
    whole.push(sized(reportMessage(message, index, FULL, words)));
    // Long conversations take seconds, in which everybody else would wait.
    await othersTurn();
  }
  const excerpt = new Excerpt(messages, whole, budgetBytes, words);
  excerpt.choose();
  // Sub-agents get at most a sixth of the budget, and never more than the messages left over. With
  // a budget of 132,000 that is 22,000 bytes.
  const room = Math.min(excerpt.left, budgetBytes / 6);
  await attachSubAgents({ newestFirst: excerpt.taken.toReversed(), messages, child, words, room });

  // Messages were taken in order of importance, but omittedRanges needs rising indexes. The sorted
  // array holds the same objects, so the children attached above are in it.
  const kept = excerpt.taken.toSorted((one, other) => one.index - other.index);
  return {
    session: aboutSession(facts),
    coverage: {
      total: messages.length,
      included: kept.length,
      omitted: omittedRanges(kept, messages.length),
      shortened: excerpt.shortened,
    },
    messages: kept,
  };
}

interface Sized {
  readonly message: ReportMessage;
  readonly bytes: number;
}

/**
 * Measures UTF-8 bytes of the JSON, as the budget is in bytes: escapes and characters beyond ASCII
 * count for more than one.
 */
function sized(message: ReportMessage): Sized {
  return { message, bytes: Buffer.byteLength(JSON.stringify(message)) };
}

/** Picks messages as long as there is room. */
class Excerpt {
  /** In the order in which they were chosen. */
  readonly taken: ReportMessage[] = [];
  /**
   * Bytes of the budget not yet used. It goes down with each message taken and never below zero.
   */
  left: number;
  /**
   * Messages taken with the short caps, whether or not those cut anything from them.
   */
  shortened = 0;
  readonly #messages: readonly Message[];
  readonly #whole: readonly Sized[];
  readonly #budget: number;
  readonly #words: PrivateWords;

  constructor(
    messages: readonly Message[],
    whole: readonly Sized[],
    budget: number,
    words: PrivateWords,
  ) {
    this.#messages = messages;
    this.#whole = whole;
    this.#budget = budget;
    this.#words = words;
    this.left = budget;
  }

  /**
   * Call it once, on a fresh excerpt. If not everything fits, the order sets who gets room first:
   * the beginning, the latest summary, then the end backwards.
   */
  choose(): void {
    const all = this.#whole.reduce((sum, { bytes }) => sum + bytes, 0);
    // Both limits matter: thousands of tiny messages can fit the bytes and still be too many. An
    // empty chat also ends here, with nothing taken.
    if (all <= this.#budget && this.#whole.length <= MAX_MESSAGES) {
      this.taken.push(...this.#whole.map(({ message }) => message));
      this.left -= all;
      return;
    }
    // The first message is the one of the beginning that may stay whole; the others are short at
    // once, to save room for the end.
    if (!this.#takeWhole(0)) this.#takeShort(0);
    for (let index = 1; index < HEAD_MESSAGES; index += 1) this.#takeShort(index);
    const summary = this.#messages.findLastIndex(({ kind }) => kind === "compaction_summary");
    // A summary among the first three has been offered its place already, and -1 means there is
    // none.
    if (summary >= HEAD_MESSAGES) this.#takeShort(summary);

    for (let index = this.#messages.length - 1; index >= HEAD_MESSAGES; index -= 1) {
      // Taking it twice would repeat its index. If it found no room before, it is tried again like
      // any other.
      if (index === summary && this.taken.some((one) => one.index === summary)) continue;
      const hasMuchRoom = this.left > this.#budget * 0.3;
      // Whole while more than 30 % of the budget is left, short after that or if the whole one
      // doesn't fit. The first that doesn't fit even short ends the walk, so no older, smaller
      // message is taken beyond a gap.
      if (!(hasMuchRoom && this.#takeWhole(index)) && !this.#takeShort(index)) return;
    }
  }

  #takeWhole(index: number): boolean {
    return this.#take(this.#whole[index]);
  }

  #takeShort(index: number): boolean {
    const message = this.#messages[index];
    if (!message) return false;
    // Renders the original again instead of cutting the full version, which may already hold a
    // note about left out characters.
    const isTaken = this.#take(sized(reportMessage(message, index, SHORT, this.#words)));
    if (isTaken) this.shortened += 1;
    return isTaken;
  }

  #take(offered: Sized | undefined): boolean {
    // A refusal changes nothing, so the caller can offer a shorter version of the same message.
    if (!offered || offered.bytes > this.left || this.taken.length === MAX_MESSAGES) return false;
    this.taken.push(offered.message);
    this.left -= offered.bytes;
    return true;
  }
}

/**
 * Expects `kept` sorted by index, without duplicates. Kept 0, 1, 2, 20 and 50 to 59 of 60 give 3
 * to 19 and 21 to 49.
 */
function omittedRanges(kept: readonly ReportMessage[], total: number) {
  const ranges: { from: number; to: number }[] = [];
  let next = 0;
  // The total stands in as one more index after the last, which closes a gap at the end.
  for (const index of [...kept.map((message) => message.index), total]) {
    if (index > next) ranges.push({ from: next, to: index - 1 });
    next = index + 1;
  }
  return ranges;
}

function aboutSession(facts: ChatFacts): ReportChat["session"] {
  const { session, provider, workspace, todos, words } = facts;
  const { mode, title, model, effort, permissionMode, status, createdAt, updatedAt, coop } =
    session;
  // Scrubs before it cuts, since half a secret at the edge might no longer be recognized as one.
  const scrubbed = (text: string, maxChars: number) => cutText(scrubSecrets(text, words), maxChars);
  // Undefined when there is no number in it, and the field is then left out.
  const usage = numbersOf(facts.usage);
  return {
    mode,
    title: scrubbed(title, 300),
    ...(model && { model: cutText(model, 160) }),
    ...(provider && { provider }),
    ...(effort && { effort }),
    ...(permissionMode && { permissionMode }),
    ...{ status, createdAt, updatedAt },
    ...(workspace && { workspace: { ...workspace, name: scrubbed(workspace.name, 200) } }),
    ...(todos.length > 0 && {
      todos: todos.slice(0, 100).map((todo) => ({
        content: scrubbed(todo.content, 500),
        status: todo.status,
      })),
    }),
    ...(usage && { usage }),
    ...(coop && { coop }),
  };
}
