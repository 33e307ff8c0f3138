/*
 * Asks a second model, on behalf of the participant chosen as navigator, for a short remark on an
 * edit in a shared session. First it settles who navigates, with which rights and at whose cost;
 * then it sends the latest request and the edit's input to the model that follows from this. The
 * answer is cut, escaped and wrapped as a note, unless it merely approves. Any failure on the way
 * ends in null, so the edit's own result is unaffected.
 */
import { escapeAttr } from "@velmora/protocol/escape-attr";
import { messageText } from "@velmora/protocol/messages";
import { escapeTags, MESSAGE_TAGS } from "@velmora/protocol/tags";
import { navigatorNote } from "@velmora/protocol/tool-texts";
import { cutText } from "../../cut-text.ts";
import { template } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { requireSession } from "../chat/require-session.ts";
import { askerOf } from "../chat/session-kinds.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import { actorFor, type TurnActor } from "../people/turn-actor.ts";
import type { ChatServiceDeps, CoopParticipant } from "../ports.ts";
import type { UsageGate } from "../runs/usage-gate.ts";
import { collectText } from "../side-requests/collect-text.ts";
import type { ToolCall } from "../turn/turn-options.ts";

const NAVIGATED_TOOLS: ReadonlySet<string> = new Set(["Edit", "Write"]);

/**
 * The limits in characters apply before escaping, so the text sent may be somewhat longer.
 */
const REQUEST_CHARS = 4_000;
const EDIT_CHARS = 12_000;
const REMARK_CHARS = 1_200;
const MAX_OUTPUT_TOKENS = 300;
/**
 * Bounds the whole request from outside, while the next value is handed to the queue as its own
 * timeout.
 */
const NAVIGATOR_MS = 60_000;
const REQUEST_MS = 30_000;

export interface NavigatorNotesDeps
  extends Pick<ChatServiceDeps, "coop" | "models" | "promptOverrides" | "recordUsage"> {
  readonly repo: Pick<SessionRepo, "getRow" | "history">;
  readonly coopTurns: Pick<CoopTurns, "actingIn">;
  readonly usage: Pick<UsageGate, "backgroundAllowed">;
}

interface Navigator {
  readonly participant: CoopParticipant;
  readonly actor: TurnActor;
  readonly root: SessionRow;
}

/** Has the navigator of a shared session look over the edits of everybody else's turns. */
export class NavigatorNotes {
  readonly #deps: NavigatorNotesDeps;

  constructor(deps: NavigatorNotesDeps) {
    this.#deps = deps;
  }

  /** Null when the navigator has nothing to say. An edit never fails for want of a remark. */
  async noteFor(session: SessionRow, call: ToolCall, signal: AbortSignal): Promise<string | null> {
    if (!NAVIGATED_TOOLS.has(call.name)) return null;
    // Covers the lookup as well as the request: a missing root session, a model that can't be
    // resolved, a timeout and an aborted turn all end as no remark.
    try {
      const navigator = await this.#navigatorOf(session);
      if (!navigator) return null;
      const remark = await this.#ask(navigator, session, call, signal);
      if (!remark || isFine(remark)) return null;
      const name = escapeAttr(navigator.participant.name);
      // Cutting comes before escaping, so that the cut can't fall into the middle of an escape.
      const text = escapeTags(cutText(remark, REMARK_CHARS), MESSAGE_TAGS);
      return navigatorNote(name, text);
    } catch {
      return null;
    }
  }

  /** Null when nobody navigates this turn, or they can't now. */
  async #navigatorOf(session: SessionRow): Promise<Navigator | null> {
    const { repo, coop, coopTurns, usage } = this.#deps;
    const acting = coopTurns.actingIn(session);
    // Outside a shared turn there is nobody to navigate.
    if (!acting?.shared) return null;
    const rootId = coop.rootOf(session.id);
    const settings = coop.settings(rootId);
    const { navigator: id } = settings;
    // Whoever's turn it is doesn't review their own edits.
    if (id === null || id === acting.participant?.id) return null;
    const participant = coop.participant(rootId, id);
    if (!participant || participant.role === "viewer") return null;
    // A guest who brings their own models may navigate only while the shared session allows guest
    // models; the host isn't bound by that setting.
    const usesOwn = participant.role !== "host" && participant.models === "own";
    if (usesOwn && !settings.allowGuestModels) return null;

    // Settings, participants and the cap all belong to the root session, whose owner is the basis
    // for working out who pays.
    const root = await requireSession(repo, rootId);
    const actor = actorFor(root.userId, participant);
    const { problem, forParticipant, payer } = actor;
    if (problem || (forParticipant && coop.sharedCapReached(rootId, forParticipant))) return null;
    // Asked last, after the checks that need no waiting, and about the payer, who may be somebody
    // other than the navigator.
    return (await usage.backgroundAllowed(payer)) ? { participant, actor, root } : null;
  }

  async #ask(
    { actor, root }: Navigator,
    session: SessionRow,
    call: ToolCall,
    signal: AbortSignal,
  ): Promise<string | null> {
    const { models, promptOverrides, recordUsage } = this.#deps;
    // The actor's own choice of model comes first, then that of the root, then that of the session
    // being edited. Without any there is no remark.
    const ref = actor.ref ?? root.model ?? session.model;
    if (ref === null) return null;
    const model = await models.resolve(ref, actor.modelUser);
    const reply = await collectText(model, {
      system: [{ text: template("coop-navigator", promptOverrides()) }],
      user: await this.#question(session, call),
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      signal: AbortSignal.any([signal, AbortSignal.timeout(NAVIGATOR_MS)]),
      queue: { priority: "background", timeoutMs: REQUEST_MS },
      // Usage is booked on the session in which the edit happened, but charged to the actor's
      // payer.
      onUsage: (usage) =>
        recordUsage({
          model: model.info,
          sessionId: session.id,
          userId: actor.payer,
          mode: session.mode,
          usage,
          participant: actor.forParticipant,
        }),
    });
    return reply.trim();
  }

  async #question(session: SessionRow, { name, input }: ToolCall): Promise<string> {
    // The request is taken from the session that askerOf names, which needn't be the one making
    // the edit. Of its history the last normal user message counts.
    const history = await this.#deps.repo.history(askerOf(session));
    const asked = history.findLast(({ role, kind }) => role === "user" && kind === "normal");
    // Escaping keeps the quoted text from closing the tags around it. The tool name needs none,
    // since noteFor lets only Edit and Write through.
    const data = (text: string, maxChars: number) =>
      escapeTags(cutText(text, maxChars), MESSAGE_TAGS);
    return [
      "<request>",
      data(messageText(asked?.parts ?? []), REQUEST_CHARS),
      "</request>",
      `<edit tool="${name}">`,
      data(JSON.stringify(input), EDIT_CHARS),
      "</edit>",
    ].join("\n");
  }
}

/**
 * Approval is either the bare word in any case, such as "ok." or "Ok!", or a remark that starts
 * with a capital OK as a whole word. So "OK, reads well" is dropped, while "Okay" and "Ok, but
 * rename it" are passed on.
 */
const isFine = (remark: string) => /^ok[.!]?$/i.test(remark) || /^OK(?!\w)/.test(remark);
