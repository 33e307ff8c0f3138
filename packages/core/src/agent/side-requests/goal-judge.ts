/*
 * Puts the end of a session's transcript to a model and reads from its reply whether the work is
 * done, whether a person is needed, and why. finishChecked looks at the stored history to tell
 * whether a turn is worth such a check. checkGoal builds the prompt, asks through askBeside and
 * parses the reply, and a null from it means there is no verdict. The judge keeps nothing between
 * calls but its dependencies.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { type Message, messageText, type Part } from "@velmora/protocol/messages";
import { escapeTags, MESSAGE_TAGS } from "@velmora/protocol/tags";
import { cutText, cutToEnd } from "../../cut-text.ts";
import { parseJson, rec, str } from "../../loose-values.ts";
import { render, template } from "../../prompts/template.ts";
import { withoutBlocked } from "../../sessions/blocked-messages.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import type { ChatServiceDeps, ResolvedModel } from "../ports.ts";
import type { GoalChecks, GoalVerdict } from "../runs/goals.ts";
import type { UsageGate } from "../runs/usage-gate.ts";
import { endsAsking } from "./ends-asking.ts";
import { askBeside } from "./side-question.ts";

const GOAL_CHECK_CHARS = 16_000;
const REQUEST_CHARS = 3_000;
/**
 * Calls and results are cut one by one before the whole transcript is, so a single huge tool
 * result can't push the rest out of the 16,000 characters.
 */
const CALL_CHARS = 300;
const RESULT_CHARS = 1_200;
const REASON_CHARS = 1_000;
const MAX_OUTPUT_TOKENS = 600;
/**
 * Covers the queue and the answer together, while REQUEST_MS covers the answer alone: a check that
 * waits 60 seconds for the server still has its full 90 seconds to answer.
 */
const CHECK_MS = 3 * 60_000;
const REQUEST_MS = 90_000;

export interface GoalJudgeDeps
  extends Pick<
    ChatServiceDeps,
    "finishCheck" | "promptOverrides" | "recordUsage" | "settings" | "toolServices"
  > {
  readonly repo: Pick<SessionRepo, "branch" | "history">;
  readonly usage: Pick<UsageGate, "backgroundAllowed">;
  readonly emit: (sessionId: string, event: RunEvent) => void;
}

/** Has the session's own model read the end of the conversation, and say whether its work is done. */
export class GoalJudge implements GoalChecks {
  readonly #deps: GoalJudgeDeps;

  constructor(deps: GoalJudgeDeps) {
    this.#deps = deps;
  }

  async finishChecked(session: SessionRow): Promise<boolean> {
    const { repo, finishCheck, settings } = this.#deps;
    const permissionMode = session.permissionMode ?? settings().permissions.defaultMode;
    const isPlanning = session.mode === "code" && permissionMode === "plan";
    if (!finishCheck || isPlanning || isTemporary(session)) return false;
    // Where a summary took the place of the request, all that follows belongs to its turn.
    const history = await repo.history(session.id);
    const asked = history.findLastIndex(
      (message) => isPersons(message) && message.parts.some(({ type }) => type === "text"),
    );
    // With no such message the index is -1, so the slice starts at 0 and takes the whole history.
    const turn = history.slice(asked + 1);
    // A turn that called no tool did no work to check.
    return turn.some(({ parts }) => parts.some(({ type }) => type === "tool_call"));
  }

  /**
   * A null goal asks for the general finish check. Failures, an abort and a used-up time limit all
   * end as null, so callers needn't catch them.
   */
  async checkGoal(
    session: SessionRow,
    model: ResolvedModel,
    goal: string | null,
    signal: AbortSignal,
  ): Promise<GoalVerdict | null> {
    const { repo, usage, recordUsage, emit } = this.#deps;
    try {
      if (!(await usage.backgroundAllowed(session.userId))) return null;
      const question = {
        system: await this.#instructions(session, goal),
        user: `<transcript>\n${escapeTags(transcriptOf(await repo.history(session.id)))}\n</transcript>`,
        maxOutputTokens: MAX_OUTPUT_TOKENS,
        priority: "urgent",
        requestMs: REQUEST_MS,
        timeoutMs: CHECK_MS,
        signal,
        onWait: (ahead: number | null) => emit(session.id, { type: "queued", ahead }),
      } as const;
      // The await has to stay inside the try, or a rejected request would get past the catch.
      return verdictIn(await askBeside(session, model, question, recordUsage));
    } catch {
      // The turn then ends as its model wanted.
      return null;
    }
  }

  async endsAsking({ id }: SessionRow, signal: AbortSignal): Promise<boolean> {
    const { repo, toolServices } = this.#deps;
    return endsAsking(id, repo, toolServices.decisions, signal);
  }

  async #instructions({ id }: SessionRow, goal: string | null): Promise<string> {
    const { repo, promptOverrides } = this.#deps;
    const fill = (name: "finish-check" | "goal-check", text: string) =>
      render(template(name, promptOverrides()), {
        goal: escapeTags(text, [...MESSAGE_TAGS, "goal"]),
      });
    if (goal !== null) return fill("goal-check", goal);
    // Without a goal, the person's last two messages stand in for it. Empty texts are dropped
    // after the slice, so "Build it" followed by a bare attachment leaves just "Build it", and no
    // older message moves up.
    const { messages } = await repo.branch(id);
    const requests = withoutBlocked(messages)
      .filter(isPersons)
      .slice(-2)
      .map(({ parts }) => cutText(messageText(parts), REQUEST_CHARS))
      .filter((text) => text !== "");
    return fill("finish-check", requests.join("\n\n"));
  }
}

const isPersons = ({ role, kind }: Message) => role === "user" && kind === "normal";

function transcriptOf(messages: readonly Message[]): string {
  const entries = messages.flatMap((message) =>
    message.parts.flatMap((part) => entryOf(part, message) ?? []),
  );
  // The cut spares the end, where the latest work is.
  return cutToEnd(entries.join("\n\n"), GOAL_CHECK_CHARS);
}

function entryOf(part: Part, { role }: Message): string | undefined {
  switch (part.type) {
    case "text":
      return `[${role === "assistant" ? "assistant" : "person"}]\n${part.text}`;
    case "tool_call":
      return `[assistant called ${part.name}] ${cutText(JSON.stringify(part.input ?? {}), CALL_CHARS)}`;
    case "tool_result": {
      // Content other than text is shown by its type in brackets, so the judge knows it was there.
      const texts = part.content.map((item) =>
        item.type === "text" ? item.text : `[${item.type}]`,
      );
      return `[result${part.isError ? " (error)" : ""}] ${cutText(texts.join(" "), RESULT_CHARS)}`;
    }
    // Other parts, such as context added to a message, don't reach the judge.
    default:
      return undefined;
  }
}

/** Models like to wrap what they were asked for. */
function verdictIn(answer: string): GoalVerdict | null {
  // Takes the text from the first opening brace to the last closing one, so 'Sure: {"met":true}
  // Done' becomes '{"met":true}'. Without braces the slice is empty, and checkGoal ends with null.
  const json = answer.slice(answer.indexOf("{"), answer.lastIndexOf("}") + 1);
  const { met, needs_person: needsPerson, reason } = rec(parseJson(json));
  // A met of "true" in quotes is no verdict. needs_person is less strict: anything but a real true
  // counts as false.
  if (typeof met !== "boolean") return null;
  return {
    met,
    needsPerson: needsPerson === true,
    reason:
      cutText((str(reason) ?? "").trim(), REASON_CHARS) || "It is not shown to be reached yet.",
  };
}
