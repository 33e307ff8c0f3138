/*
 * Gives an untitled conversation a name made from the person's first message. generateTitle starts
 * the work and returns, #write checks the stored title before and after asking, and #ask tries up
 * to two models. When they yield nothing usable, the first words of the message become the title.
 * The new title is stored first and then announced to listeners and the browser.
 */
import type { RunEvent, SessionSummary } from "@velmora/protocol/domain";
import { messageText } from "@velmora/protocol/messages";
import { cutText } from "../../cut-text.ts";
import { template } from "../../prompts/template.ts";
import { withoutBlocked } from "../../sessions/blocked-messages.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ChatServiceDeps, ResolvedModel, ToolsPort } from "../ports.ts";
import type { UsageGate } from "../runs/usage-gate.ts";
import type { SubAgents } from "../sub-agents/sub-agents.ts";
import { askBeside } from "./side-question.ts";

const TITLE_CHARS = 80;
/**
 * Applies to the fallback from the person's own words; a model's title is bound by TITLE_CHARS
 * alone.
 */
const TITLE_WORDS = 6;
const MESSAGE_CHARS = 2_000;
const MAX_OUTPUT_TOKENS = 400;
/**
 * Holds for each request by itself, so a small model that times out still leaves the session's own
 * model the full five minutes.
 */
const TITLE_MS = 5 * 60_000;
const REQUEST_MS = 30_000;

export interface TitlesDeps extends Pick<ChatServiceDeps, "promptOverrides" | "recordUsage"> {
  readonly repo: Pick<SessionRepo, "branch" | "getRow" | "update">;
  readonly subAgents: Pick<SubAgents, "smallModel">;
  readonly usage: Pick<UsageGate, "backgroundAllowed">;
  readonly browserChanged: ToolsPort["browserChanged"];
  readonly emit: (sessionId: string, event: RunEvent) => void;
  readonly sessionChanged: (summary: SessionSummary) => void;
  readonly warn: (message: string, error: unknown) => void;
}

/** Names untitled conversations by what the person first wrote. Nobody waits for it. */
export class Titles {
  readonly #deps: TitlesDeps;
  /** The sessions whose titles are being written. */
  readonly #working = new Set<string>();

  constructor(deps: TitlesDeps) {
    this.#deps = deps;
  }

  /** Does nothing for a conversation that has a title, or is about to get one. */
  generateTitle(sessionId: string, model: ResolvedModel): void {
    if (this.#working.has(sessionId)) return;
    // Nothing is awaited between the check and this line, so two calls in a row can't both start.
    // The entry goes once the work settles, and a later call may then try again if no title came
    // of it.
    this.#working.add(sessionId);
    this.#write(sessionId, model)
      .catch((error) => this.#deps.warn("naming a conversation failed", error))
      .finally(() => this.#working.delete(sessionId));
  }

  async #write(sessionId: string, model: ResolvedModel): Promise<void> {
    const { repo, emit, browserChanged, sessionChanged, warn } = this.#deps;
    const session = await repo.getRow(sessionId);
    // A missing session gives undefined, which isn't "" either, so it stops here too.
    if (session?.title !== "") return;
    const { messages } = await repo.branch(sessionId);
    const first = withoutBlocked(messages).find(
      ({ role, kind }) => role === "user" && kind === "normal",
    );
    if (!first) return;
    // A first message without text still yields a title, as the placeholder serves both the model
    // and the fallback.
    const text = messageText(first.parts).trim() || "(attachment)";
    const words = text.split(/\s+/).slice(0, TITLE_WORDS).join(" ");
    // The fallback also applies when the answer is nothing but marks: "**" is cleaned to an empty
    // string.
    const title = sanitizeTitle(await this.#ask(session, model, text)) || sanitizeTitle(words);
    // Meanwhile the person may have named it, or deleted it.
    if (title === "" || (await repo.getRow(sessionId))?.title !== "") return;

    // Stored before anything is announced, so whoever reads the session on the event finds the new
    // title.
    const summary = await repo.update(sessionId, { title });
    emit(sessionId, { type: "title", title });
    sessionChanged(summary);
    // The title already stands by now, so a browser that can't follow is worth a warning but no
    // failure.
    await browserChanged(sessionId, "renamed").catch((error) =>
      warn("the browser couldn't follow a conversation's new title", error),
    );
  }

  /** Answers nothing when no model may be asked, or none answers. */
  async #ask(session: SessionRow, model: ResolvedModel, text: string): Promise<string> {
    const { subAgents, usage, promptOverrides, recordUsage } = this.#deps;
    if (!(await usage.backgroundAllowed(session.userId))) return "";
    const small = await subAgents.smallModel(model.info.ref, session.userId);
    const question = {
      system: template("title", promptOverrides()),
      user: `First message:\n${cutText(text, MESSAGE_CHARS)}`,
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      priority: "urgent",
      requestMs: REQUEST_MS,
      timeoutMs: TITLE_MS,
    } as const;
    const ask = (asked: ResolvedModel) => askBeside(session, asked, question, recordUsage);
    // The message's own words do as well.
    const askOwn = () => ask(model).catch(() => "");
    // The same model isn't asked twice: when the small model is the session's own, one try is all
    // there is.
    return small && small.info.ref !== model.info.ref ? ask(small).catch(askOwn) : askOwn();
  }
}

/** Takes off the marks with which models like to dress a title. */
export function sanitizeTitle(text: string): string {
  const [line = ""] = text.split("\n").filter((line) => line.trim() !== "");
  // The end also loses full stops, exclamation and question marks, which the start keeps, so "* Go
  // to Rome!" becomes "Go to Rome". The length is cut afterwards, so stripped marks don't count.
  const bare = line.replace(/^[\s"'`“”„‘’‚#*]+/, "").replace(/[\s"'`“”„‘’‚.!?*]+$/, "");
  return cutText(bare, TITLE_CHARS);
}
