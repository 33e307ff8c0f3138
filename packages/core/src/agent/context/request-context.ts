import type { Message } from "@velmora/protocol/messages";
import type { Effort } from "@velmora/protocol/models";
import type { SystemSnapshot } from "../../prompts/system-snapshot.ts";
import type { SystemBlock, ToolDefinition } from "../../providers/model-adapter.ts";
import type { DescribedTool } from "../../tools/agent-tool.ts";
import type { ResolvedModel } from "../ports.ts";
import type { RequestSize } from "./context-size.ts";

/** What all requests of one run have in common, and what the run learns while it makes them. */
export interface RequestContext {
  readonly sessionId: string;
  /** Only for a side chat. */
  readonly mainSessionId?: string;
  readonly model: ResolvedModel;
  readonly system: readonly SystemBlock[];
  readonly snapshot: SystemSnapshot;
  /** The one stored before, against which the turn note tells what changed. */
  readonly previous: SystemSnapshot | null;
  readonly effort: Effort | null;
  readonly ultracode: boolean;
  readonly maxOutputTokens: number;
  readonly signal: AbortSignal;

  tools: readonly DescribedTool[];
  /** What the model may call right now, when connectors' tools are loaded on demand. */
  availableTools?: () => readonly DescribedTool[];
  /** As the next request sends them. */
  toolDefs: readonly ToolDefinition[];
  /** An estimate of what the system prompt and the tools take. */
  fixedTokens: number;
  /** Above it the conversation is compacted. Lowered after a request that overflowed the window. */
  threshold: number;
  /** How many requests were prepared. */
  requests: number;
  last: MeasuredRequest | null;
  compactions: number;
  /** Compactions in a row after which the window was almost full again. */
  futileCompactions: number;
  /** A summary failed, so this run tries no more. */
  compactionFailed: boolean;
}

export interface MeasuredRequest {
  readonly size: RequestSize;
  readonly messages: readonly Message[];
  readonly used: number;
}
