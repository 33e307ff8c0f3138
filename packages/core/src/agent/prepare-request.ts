import type { ContextUsage, RunEvent } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import type { ArtifactRepo } from "../artifacts/artifact-repo.ts";
import type { TemplateOverrides } from "../prompts/template.ts";
import type { RequestContext } from "./request-context.ts";

export interface RequestPreparationDeps {
  readonly artifacts: Pick<ArtifactRepo, "get" | "markStateSeen" | "unseenStates">;
  readonly promptOverrides: () => TemplateOverrides;
  /** The history as a request sends it. */
  readonly forModel: (request: RequestContext) => Promise<Message[]>;
  readonly measure: (
    request: RequestContext,
    messages: readonly Message[],
    mayAskProvider?: boolean,
  ) => Promise<ContextUsage>;
  readonly autoCompact: (request: RequestContext) => Promise<boolean>;
  /** Stores what waits to be told to the model, as hidden notes. */
  readonly deliverNotices: (sessionId: string) => Promise<void>;
  /** Stores the messages that people sent meanwhile. */
  readonly takeOutbox: (sessionId: string) => Promise<void>;
  readonly addContextMessage: (sessionId: string, text: string) => Promise<void>;
  /** The guest for whom the current turn runs, or null. */
  readonly laneOf: (sessionId: string) => string | null;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  readonly now: () => number;
}
