import type { RunEvent } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import type { Checkpoints } from "../checkpoints/checkpoints.ts";
import type { SystemSnapshot } from "../prompts/system-snapshot.ts";
import type { TemplateOverrides } from "../prompts/template.ts";
import type { SessionRepo } from "../sessions/session-repo.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import type { ModelSource, ResolvedModel, UsageEntry } from "./ports.ts";
import type { RequestContext } from "./request-context.ts";

export interface CompactionDeps {
  readonly repo: Pick<
    SessionRepo,
    "branch" | "currentTurn" | "getMessage" | "getRow" | "history" | "insertMessage" | "reparent"
  >;
  readonly checkpoints: Pick<Checkpoints, "list">;
  readonly promptOverrides: () => TemplateOverrides;
  readonly recordUsage: (entry: UsageEntry) => void;

  readonly models: Pick<ModelSource, "resolve">;
  /** The ref of the model for sessions that name none. */
  readonly defaultModel: (session: SessionRow) => string | null;
  /** The model for side work next to the current one, or null when none is set. */
  readonly smallModel: (
    current: string | null,
    userId: string | null,
  ) => Promise<ResolvedModel | null>;
  readonly requestContext: (
    session: SessionRow,
    model: ResolvedModel,
    signal: AbortSignal,
    rebuild: boolean,
  ) => Promise<RequestContext>;
  readonly storedSnapshot: (sessionId: string) => Promise<SystemSnapshot | null>;
  readonly forModel: (request: RequestContext) => Promise<Message[]>;

  readonly addContextMessage: (sessionId: string, text: string) => Promise<void>;
  /** The session's last context usage no longer holds. */
  readonly forgetContext: (sessionId: string) => void;
  readonly emit: (sessionId: string, event: RunEvent) => void;
}
