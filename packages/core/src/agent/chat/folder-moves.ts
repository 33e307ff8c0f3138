/*
 * Changes the folder a session works in and tells the model about it. A person's move goes through
 * moveTo, which either parks it in the outbox while a reply runs or hands it to applyMove, which
 * leaves a note in the conversation. The model's move goes through moveSession, which doesn't wait
 * and returns the news as text. Both ways meet in #enter, which writes the new folder and drops
 * the prompts built for the old one. Facts about the new folder are gathered only after that
 * write, and failing to get them doesn't undo the move.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { escapeAttr } from "@velmora/protocol/escape-attr";
import { Refusal } from "@velmora/protocol/refusal";
import { escapeTags } from "@velmora/protocol/tags";
import { cutText } from "../../cut-text.ts";
import type { InstructionFile } from "../../prompts/instruction-files.ts";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import type { RepositoryFacts } from "../../prompts/turn-note.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Outbox } from "../messages/outbox.ts";
import type { FoldersPort } from "../ports.ts";
import type { Notices } from "../runs/notices.ts";
import { requireSession } from "./require-session.ts";

/** Of each instruction file that a session's model gets with its new folder. */
const INSTRUCTION_CHARS = 8_000;

export interface FolderMovesDeps {
  readonly repo: Pick<SessionRepo, "clearLanes" | "getRow" | "update">;
  readonly folders: FoldersPort;
  /**
   * Holds the move that waits for a reply's end: moveLater parks it and takeMove removes it.
   */
  readonly outbox: Pick<Outbox, "moveLater" | "takeMove">;
  readonly isRunning: (sessionId: string) => boolean;
  readonly notices: Pick<Notices, "tell">;
  readonly promptOverrides: () => TemplateOverrides;
  readonly sessionChanged: (summary: SessionSummary) => void;
}

/** Moves sessions from one folder to another: for people, and for the model that asked them. */
export class FolderMoves {
  readonly #deps: FolderMovesDeps;

  constructor(deps: FolderMovesDeps) {
    this.#deps = deps;
  }

  /** The person's own move. While a reply is being written, it waits for the reply's end. */
  async moveTo(sessionId: string, workspaceId: string): Promise<{ pending: boolean }> {
    const { repo, folders, outbox, isRunning } = this.#deps;
    const session = await requireSession(repo, sessionId);
    // Sessions with a parent and sessions without a folder stay where they are.
    if (session.parentSessionId !== null || !session.workspaceId) {
      throw new Refusal("invalid_request", "This session can’t change folder.");
    }
    // Choosing the current folder also cancels a waiting move. In "two", asking for "three" during
    // a reply and then for "two" leaves the session in "two".
    if (session.workspaceId === workspaceId) {
      outbox.takeMove(sessionId);
      return { pending: false };
    }
    // Called only for what it may throw: a refused target is reported now, before a move is parked
    // or begun.
    await folders.moveTarget(session, workspaceId);
    if (isRunning(sessionId)) {
      outbox.moveLater(sessionId, workspaceId);
      return { pending: true };
    }
    await this.applyMove(sessionId, workspaceId);
    return { pending: false };
  }

  /**
   * An arrow property, so it keeps its instance when passed on as a plain function. It reads the
   * session and resolves the target anew, since either may have changed since the move was asked
   * for.
   */
  readonly applyMove = async (sessionId: string, workspaceId: string): Promise<void> => {
    const { repo, folders, notices, promptOverrides } = this.#deps;
    const session = await requireSession(repo, sessionId);
    // Already there, so no prompts are dropped and no note is written.
    if (session.workspaceId === workspaceId) return;
    const { from, to } = await folders.moveTarget(session, workspaceId);
    const moved = await this.#enter(session, to.id);
    // The session has moved by now, so a failure here only costs the note its facts: the branch
    // becomes empty and the count 0.
    const git = await folders.git(moved).catch(() => null);
    // Escaped because these go into text for the model; the notice below carries the roots as they
    // are.
    const vars = {
      to: escapeTags(to.root),
      from: escapeTags(from.root),
      branch: escapeTags(git?.branch ?? ""),
      changed: String(git?.changed ?? 0),
    };
    await notices.tell(sessionId, {
      type: "context",
      text: renderNote("notes/folder-moved", vars, promptOverrides()),
      notice: {
        kind: "moved",
        from: { workspaceId: from.id, root: from.root },
        to: { workspaceId: to.id, root: to.root },
      },
    });
  };

  /** The move that the model asked for and the person approved. Answers what the model is told. */
  async moveSession(sessionId: string, path: string): Promise<string> {
    const { repo, folders } = this.#deps;
    const session = await requireSession(repo, sessionId);
    // A session can also leave a folder that is gone.
    const before = await folders.open(session).catch(() => null);
    const folder = await folders.openFrom(session, path);
    // Compared by id, not by path, so a different path that opens the same folder counts as no
    // move.
    if (folder.id === session.workspaceId) {
      return `The session is already working in ${folder.root}.`;
    }
    const moved = await this.#enter(session, folder.id);
    // Each request catches its own failure, so losing one still leaves the other's facts for the
    // answer.
    const [context, git] = await Promise.all([
      folders.context(moved).catch(() => null),
      folders.git(moved).catch(() => null),
    ]);
    const was = before ? ` (it was ${before.root})` : "";
    return [
      `The session now works in ${folder.root}${was}. Read, Write, Edit, Bash and the search tools use the new folder from here on; the conversation goes on unchanged.`,
      repositoryLine(git),
      ...(context?.instructions ?? []).map(instructionBlock),
    ].join("\n");
  }

  /** The frozen prompts describe the old folder, so the next turns build new ones. */
  async #enter(session: SessionRow, workspaceId: string): Promise<SessionRow> {
    // The returned copy carries the new folder, so callers can ask for its facts without reading
    // the row again.
    const { repo, sessionChanged } = this.#deps;
    await repo.clearLanes(session.id);
    sessionChanged(await repo.update(session.id, { workspaceId, systemSnapshot: null }));
    return { ...session, workspaceId, systemSnapshot: null };
  }
}

function repositoryLine(git: RepositoryFacts | null): string {
  if (!git) return "It is not a git repository.";
  const { branch, changed } = git;
  // 0 gives "clean", 1 gives "1 changed file" and 2 gives "2 changed files".
  const state = changed > 0 ? `${changed} changed file${changed === 1 ? "" : "s"}` : "clean";
  return `It is a git repository on branch ${branch}, ${state}.`;
}

function instructionBlock({ path, kind, content }: InstructionFile): string {
  // Cut before escaping, so the limit counts the file's own characters. Escaping keeps tags in the
  // file from mixing with the block's own.
  const text = escapeTags(cutText(content, INSTRUCTION_CHARS).trim());
  return `<instructions source="${escapeAttr(path)}" kind="${kind}">\n${text}\n</instructions>`;
}
