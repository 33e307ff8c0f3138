import { createHash } from "node:crypto";
import { REACTIONS } from "@velmora/protocol/coop";
import type { OutboxMessage, RunEvent } from "@velmora/protocol/domain";
import type { Message, Part } from "@velmora/protocol/messages";
import { Refusal } from "@velmora/protocol/refusal";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import { wasBlocked } from "../../sessions/blocked-messages.ts";
import { newMessage } from "../../sessions/new-message.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import { newId } from "../../store/new-id.ts";
import { requireSession } from "../chat/require-session.ts";
import { checkedAnswerWith } from "../people/answer-with.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { AskedParticipant } from "../people/turn-actor.ts";
import type { CoopParticipant, CoopPort, FoldersPort, MediaPort } from "../ports.ts";
import type { Notices } from "../runs/notices.ts";
import type { Runs } from "../runs/runs.ts";
import { isUnplaced, placeAttachments } from "./attachments.ts";
import { withAreas, withQuotes } from "./quotes-and-areas.ts";

/** Who calls; absent for the owner of a session that nobody shares. */
export type Caller = CoopParticipant | undefined;

export const isGuest = (by: Caller): by is CoopParticipant =>
  by !== undefined && by.role !== "host";

export interface SendOptions {
  /** The client's own id of the message: the same one sent again is the same message. */
  readonly clientMutationId?: string;
  readonly answerWith?: string;
}

export interface MessagesDeps {
  readonly repo: Pick<
    SessionRepo,
    | "appendMessage"
    | "branch"
    | "getMessage"
    | "getRow"
    | "hasSiblings"
    | "insertMessage"
    | "react"
    | "update"
  >;
  readonly blobs: Pick<BlobStore, "read">;
  readonly coop: Pick<CoopPort, "isShared" | "rootOf" | "settings">;
  readonly media: Pick<MediaPort, "areaNote">;
  readonly folders: Pick<FoldersPort, "forAttachments">;
  readonly runs: Pick<Runs, "isCurrent" | "start">;
  readonly notices: Pick<Notices, "personWrote">;
  readonly coopTurns: Pick<CoopTurns, "ask">;
  readonly promptOverrides: () => TemplateOverrides;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  readonly warn: (message: string, error: unknown) => void;
}

/** How people's words get into a conversation, and how they ask for another reply. */
export class Messages {
  readonly #deps: MessagesDeps;
  /** Sends in progress by message id: a repeated one shares the outcome of the first. */
  readonly #pendingSends = new Map<string, Promise<string>>();

  constructor(deps: MessagesDeps) {
    this.#deps = deps;
  }

  /**
   * Stores the message and starts the turn that answers it. It goes under the branch's end, or under
   * `parentId`; null begins the conversation anew. Answers the message's id as soon as it is stored.
   */
  send(
    sessionId: string,
    parts: readonly Part[],
    parentId?: string | null,
    by?: Caller,
    { clientMutationId, answerWith }: SendOptions = {},
  ): Promise<string> {
    const send = (id: string) => this.#sendOnce(id, sessionId, parts, parentId, by, answerWith);
    if (clientMutationId === undefined) return send(newId());
    const id = sendId(sessionId, by, clientMutationId);
    const pending = this.#pendingSends.get(id);
    if (pending) return pending;
    const sent = this.#deps.repo
      .getMessage(id)
      .then((stored) => (stored ? id : send(id)))
      .finally(() => this.#pendingSends.delete(id));
    this.#pendingSends.set(id, sent);
    return sent;
  }

  /** The message as a waiting item, after the same checks and changes as when it is sent. */
  async toOutbox(
    sessionId: string,
    parts: readonly Part[],
    by: Caller,
    options: { readonly joinTurn?: boolean; readonly answerWith?: string },
  ): Promise<OutboxMessage> {
    const session = await requireSession(this.#deps.repo, sessionId);
    const answerWith = this.#answerWith(sessionId, options.answerWith, by);
    return {
      id: newId(),
      parts: await this.#placeFiles(session, await this.#checked(sessionId, parts, by), by),
      ...(by && { author: by.id }),
      ...(by && options.joinTurn && !answerWith && { joinTurn: true }),
      ...(answerWith && { answerWith }),
    };
  }

  /** Sends the person's message once more, with other words, beside the old one. */
  async edit(
    sessionId: string,
    messageId: string,
    parts: readonly Part[],
    by?: Caller,
  ): Promise<string> {
    const message = await this.#find(sessionId, messageId);
    if (message?.role !== "user")
      throw new Refusal("invalid_request", "Only your messages can be edited");
    if (isGuest(by) && message.author !== by.id) {
      throw new Refusal("forbidden", "Only your own messages can be edited");
    }
    return this.send(sessionId, parts, message.parentId, by);
  }

  /** Answers a message again, beside the reply that it had. */
  async retry(sessionId: string, messageId: string, by?: AskedParticipant): Promise<void> {
    const { repo, runs, notices, coopTurns } = this.#deps;
    const head = async () => (await repo.getRow(sessionId))?.headMessageId ?? null;
    let takeBack = async () => {};
    const { messages } = await repo.branch(sessionId);
    await runs.start(sessionId, {
      // All others have passed people's commands.
      submitted: wasBlocked(messages, messageId),
      // No window has heard that the old reply is off the branch: only a new one tells them.
      stopped: () => takeBack(),
      before: async () => {
        const message = await this.#find(sessionId, messageId);
        if (!message) throw new Refusal("invalid_request", "Message not found");
        const anchor = message.role === "user" ? message.id : message.parentId;
        if (anchor === null) throw new Refusal("invalid_request", "Nothing to retry");
        const old = await head();
        await repo.update(sessionId, { headMessageId: anchor });
        takeBack = async () => {
          if ((await head()) === anchor) await repo.update(sessionId, { headMessageId: old });
        };
        notices.personWrote(sessionId);
        coopTurns.ask(sessionId, by);
      },
    });
  }

  /** Lets another model answer what a reply has answered. */
  async secondOpinion(
    sessionId: string,
    messageId: string,
    wanted: string,
    by: CoopParticipant,
  ): Promise<void> {
    const reply = await this.#find(sessionId, messageId);
    if (reply?.role !== "assistant")
      throw new Refusal("invalid_request", "Ask for a second opinion on a reply.");
    const answerWith = checkedAnswerWith(this.#deps.coop, sessionId, wanted, by);
    await this.retry(sessionId, messageId, { ...by, answerWith });
  }

  /** Goes on after the backend stopped in the middle of a reply. */
  async continue(sessionId: string, by?: Caller): Promise<void> {
    const { repo, runs, notices, coopTurns, promptOverrides, emit } = this.#deps;
    await runs.start(sessionId, {
      submitted: true,
      before: async () => {
        await requireSession(repo, sessionId);
        const note = renderNote("notes/restart-continue", {}, promptOverrides());
        const parts: Part[] = [
          { type: "text", text: "Continue" },
          { type: "context", text: note },
        ];
        // A message without an author is the host's, and so is what the session later does for it.
        const author = isGuest(by) && { author: by.id };
        const message = await repo.appendMessage(
          newMessage(sessionId, { role: "user", parts, ...author }),
        );
        emit(sessionId, { type: "message", message });
        notices.personWrote(sessionId);
        coopTurns.ask(sessionId, by);
      },
    });
  }

  async react(
    sessionId: string,
    messageId: string,
    emoji: string,
    on: boolean,
    { id: participantId }: Pick<CoopParticipant, "id">,
  ): Promise<void> {
    if (!REACTIONS.some((offered) => offered === emoji)) {
      throw new Refusal("invalid_request", "That emoji isn’t one of the reactions.");
    }
    if (!(await this.#find(sessionId, messageId)))
      throw new Refusal("invalid_request", "Message not found");
    await this.#deps.repo.react(sessionId, messageId, participantId, emoji, on);
    this.#deps.emit(sessionId, { type: "reaction", messageId, participantId, emoji, on });
  }

  async #sendOnce(
    id: string,
    sessionId: string,
    given: readonly Part[],
    parentId: string | null | undefined,
    by: Caller,
    wanted: string | undefined,
  ): Promise<string> {
    const { repo, runs, notices, emit } = this.#deps;
    const answerWith = this.#answerWith(sessionId, wanted, by);
    // Only what has to be looked up may wait before the turn has the session.
    const checked = this.#checked(sessionId, given, by);
    const parts = checked instanceof Promise ? await checked : checked;
    await runs.start(sessionId, {
      submitted: true,
      before: async (signal) => {
        const session = await requireSession(repo, sessionId);
        if (typeof parentId === "string" && !(await this.#find(sessionId, parentId))) {
          throw new Refusal("invalid_request", "Message not found");
        }
        const placed = await this.#placeFiles(session, parts, by, signal);
        // The folder may have taken longer to answer than a stopped run is waited for.
        if (!runs.isCurrent(sessionId, signal)) throw new Error("The message was stopped.");
        const message = newMessage(sessionId, {
          id,
          role: "user",
          parts: placed,
          ...(by && { author: by.id }),
          ...(answerWith && { answerWith }),
        });
        const stored =
          parentId === undefined
            ? await repo.appendMessage(message)
            : await repo.insertMessage({ ...message, parentId });
        emit(sessionId, { type: "message", message: stored });
        // After a rewind, windows have lost sight of the branch that this message now stands beside.
        if (parentId === undefined && (await repo.hasSiblings(stored))) {
          emit(sessionId, { type: "branch" });
        }
        notices.personWrote(sessionId);
      },
    });
    return id;
  }

  /** What a message may hold, in the words of the system; at once, unless an area is marked. */
  #checked(sessionId: string, given: readonly Part[], by: Caller): Part[] | Promise<Part[]> {
    const parts = withQuotes(isGuest(by) ? fromGuest(given) : given);
    const hasArea = parts.some((part) => part.type === "context" && part.notice?.kind === "area");
    return hasArea ? withAreas(this.#deps.media, sessionId, parts) : parts;
  }

  #answerWith(sessionId: string, wanted: string | undefined, by: Caller): string | undefined {
    return by && wanted ? checkedAnswerWith(this.#deps.coop, sessionId, wanted, by) : undefined;
  }

  /** Documents that can't be placed stay attached. A guest's never go into the host's folder. */
  async #placeFiles(
    session: SessionRow,
    parts: readonly Part[],
    by: Caller,
    signal?: AbortSignal,
  ): Promise<Part[]> {
    const { folders, blobs, warn } = this.#deps;
    const unchanged = [...parts];
    if (isGuest(by) || !parts.some(isUnplaced)) return unchanged;
    const folder = await folders.forAttachments(session).catch(() => null);
    if (!folder) return unchanged;
    return placeAttachments(folder.workspace.runner, parts, {
      scratch: folder.scratch,
      read: (blob) => blobs.read(blob),
      ...(signal && { signal }),
      onError: (name, error) => warn(`couldn't put the attached ${name} into the folder`, error),
    }).catch(() => unchanged);
  }

  async #find(sessionId: string, messageId: string): Promise<Message | undefined> {
    const message = await this.#deps.repo.getMessage(messageId);
    return message?.sessionId === sessionId ? message : undefined;
  }
}

const GUEST_NOTICES: readonly string[] = ["quote", "area"];

/**
 * Hidden notes speak for the system, so a guest's client may only mark passages and areas. Nor may it
 * say where in the host's folder a file lies.
 */
function fromGuest(parts: readonly Part[]): Part[] {
  return parts.flatMap((part): Part[] => {
    if (part.type === "context")
      return GUEST_NOTICES.includes(part.notice?.kind ?? "") ? [part] : [];
    if (part.type !== "document") return [part];
    const { path: _, ...file } = part;
    return [file];
  });
}

function sendId(sessionId: string, by: Caller, clientMutationId: string): string {
  const key = JSON.stringify([sessionId, by?.id ?? null, clientMutationId]);
  return `send_${createHash("sha256").update(key).digest("hex")}`;
}
