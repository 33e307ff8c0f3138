import type { RunEvent, SessionSummary } from "@velmora/protocol/domain";
import { messageText } from "@velmora/protocol/messages";
import { cutText } from "../../cut-text.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";

const TITLE_CHARS = 80;
const TITLE_WORDS = 6;

export interface SideWorkDeps {
  readonly repo: Pick<SessionRepo, "branch" | "getRow" | "update">;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  readonly sessionChanged: (summary: SessionSummary) => void;
  readonly warn: (message: string, error: unknown) => void;
}

/** The small services around a conversation's turns, which nobody asks for and nobody waits for. */
export class SideWork {
  readonly #deps: SideWorkDeps;

  constructor(deps: SideWorkDeps) {
    this.#deps = deps;
  }

  /** Names an untitled conversation after the words with which it began. */
  generateTitle(sessionId: string): void {
    this.#writeTitle(sessionId).catch((error) =>
      this.#deps.warn("conversation title failed", error),
    );
  }

  async #writeTitle(sessionId: string): Promise<void> {
    const { repo, emit, sessionChanged } = this.#deps;
    // Asked after every turn, and the whole conversation is much to read for nothing.
    if ((await repo.getRow(sessionId))?.title !== "") return;
    const { messages } = await repo.branch(sessionId);
    const first = messages.find(({ role, kind }) => role === "user" && kind === "normal");
    if (!first) return;
    const words = (messageText(first.parts) || "(attachment)").trim().split(/\s+/);
    const title = sanitizeTitle(words.slice(0, TITLE_WORDS).join(" "));
    if (title === "") return;
    const summary = await repo.update(sessionId, { title });
    emit(sessionId, { type: "title", title });
    sessionChanged(summary);
  }
}

/** Takes off the marks with which models like to dress a title. */
export function sanitizeTitle(text: string): string {
  const [line = ""] = text.split("\n").filter((line) => line.trim() !== "");
  const bare = line.replace(/^[\s"'`“”‘’#*]+/, "").replace(/[\s"'`“”‘’.!?*]+$/, "");
  return cutText(bare, TITLE_CHARS);
}
