import type { Part } from "@velmora/protocol/messages";
import type { TemplateOverrides } from "../prompts/template.ts";
import type { SessionRepo } from "../sessions/session-repo.ts";
import type { Senders } from "./prepare-history.ts";

export interface ModelHistoryDeps {
  readonly repo: Pick<SessionRepo, "getRow" | "history">;
  readonly promptOverrides: () => TemplateOverrides;
  readonly textOf: (blob: string, mime: string) => Promise<string>;
  /** Who wrote what in a shared session; undefined in one that nobody shares. */
  readonly senders: (sessionId: string) => Senders | undefined;
  readonly isRunning: (sessionId: string) => boolean;
  /** The reply that a session is streaming now, which is ahead of the stored one. */
  readonly liveParts: (sessionId: string) => LiveReply | undefined;
}

export interface LiveReply {
  readonly messageId: string;
  readonly parts: readonly Part[];
}
