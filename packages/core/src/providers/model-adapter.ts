import type { RunPhase } from "@velmora/protocol/domain";
import type { Message, MessageError, StopReason, Usage } from "@velmora/protocol/messages";
import type { Effort, ModelInfo, PlanUsage, ProviderType } from "@velmora/protocol/models";
import type { ClaudeCode } from "../claude-code/claude-code.ts";
import type { PlanAccess } from "./chatgpt/chatgpt-auth.ts";
import type { CopilotAccess } from "./copilot/copilot-auth.ts";

/**
 * How the backend talks to any model. Everything that goes wrong in the exchange with a provider
 * arrives as the stream's last event, a `finish`; the other operations may throw.
 */
export interface ModelAdapter {
  /** The provider type, or `peer-` and a key id for a co-op guest's own model. */
  readonly type: string;
  listModels(signal?: AbortSignal): Promise<ListedModel[]>;
  health(signal?: AbortSignal): Promise<HealthResult>;
  /** A consumer that stops reading closes the stream, and closing it frees everything at once. */
  stream(request: ChatRequest): AsyncIterable<StreamEvent>;
  countTokens?(request: Omit<ChatRequest, "effort" | "queue">): Promise<number>;
  /** What the server itself says about its capacity; an empty record says nothing. */
  serverLimits?(signal: AbortSignal): Promise<Partial<ServerLimits>>;
  /** One model's record read afresh, or null when the server no longer lists it. */
  refreshModel?(modelId: string, signal: AbortSignal): Promise<ListedModel | null>;
  /** Changes whenever the server's model list changes. */
  modelsStamp?(signal: AbortSignal): Promise<string>;
  planUsage?(signal: AbortSignal): Promise<PlanUsage | null>;
  /** An adapter that acts for one person, with their own sign-in. */
  forUser?(userId: string | null): Promise<ModelAdapter>;
}

/** A model as its provider lists it, without what the settings add. */
export type ListedModel = Omit<
  ModelInfo,
  "hidden" | "favorite" | "order" | "promptSize" | "promptSizeAuto"
>;

export interface SystemBlock {
  readonly text: string;
  /** Marks the block up to which a provider may cache the prompt. */
  readonly cache?: boolean;
}

export interface ToolDefinition {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: JsonSchema;
}

export type JsonSchema = Readonly<Record<string, unknown>>;

/** One model request. A layer that needs other values passes on a copy. */
export interface ChatRequest {
  /** The model's id at its provider, not the ref. */
  readonly model: string;
  readonly system: readonly SystemBlock[];
  readonly messages: readonly Message[];
  /** Left out rather than empty. */
  readonly tools?: readonly ToolDefinition[];
  readonly toolChoice?: "auto" | "none" | { readonly name: string };
  readonly maxOutputTokens: number;
  readonly temperature?: number;
  readonly effort?: Effort | null;
  /** A small question beside the conversations, over which the model had better not think long. */
  readonly beside?: boolean;
  readonly contextLength?: number;
  /** Its reason tells a time-out (an error named `TimeoutError`) from a plain cancellation. */
  readonly signal: AbortSignal;
  readonly queue?: QueueOptions;
}

export type QueuePriority = "urgent" | "foreground" | "subagent" | "background";

/** How a request or job waits for its model server. */
export interface QueueOptions {
  readonly priority?: QueuePriority;
  /** Told how many requests are ahead; null once it waits for nobody else. */
  readonly onWait?: (ahead: number | null) => void;
  /** Told when the request gets its turn. */
  readonly onStart?: () => void;
  /** Limits the running request; the wait before it doesn't count. */
  readonly timeoutMs?: number;
  /** Requests of the same owner, a session, don't count as ahead of each other. */
  readonly owner?: string;
  /** For held jobs: it runs alone on its server. */
  readonly exclusive?: boolean;
}

export interface ServerLimits {
  readonly parallel: number;
  /** Different models that may run at once; `Infinity` for no limit. */
  readonly modelsAtOnce: number;
}

/**
 * What a model's reply consists of, in order. The same records cross the co-op relay, so names and
 * fields are a wire format.
 */
export type StreamEvent =
  | { readonly type: "phase"; readonly phase: Extract<RunPhase, "loading" | "reading"> }
  | { readonly type: "text"; readonly delta: string }
  | { readonly type: "thinking"; readonly delta: string }
  | { readonly type: "text_snapshot"; readonly text: string }
  | { readonly type: "thinking_replay"; readonly data: unknown; readonly redacted?: boolean }
  | { readonly type: "tool_call_start"; readonly id: string; readonly name: string }
  | { readonly type: "tool_call_delta"; readonly id: string; readonly json: string }
  | { readonly type: "tool_call_end"; readonly id: string; readonly input: unknown }
  | { readonly type: "usage"; readonly usage: Usage }
  | { readonly type: "finish"; readonly reason: StopReason; readonly error?: MessageError };

export interface HealthResult {
  readonly ok: boolean;
  /** Null when the server was not reached. */
  readonly latencyMs: number | null;
  readonly warnings: readonly string[];
  readonly error?: string;
  readonly version?: string;
}

/** One configured provider, its references to secrets and the environment already resolved. */
export interface ProviderInstance {
  readonly id: string;
  readonly type: ProviderType;
  readonly name: string;
  /** Without slashes at its end. */
  readonly baseUrl: string;
  readonly apiKey?: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly vramGiB?: number;
  readonly parallelRequests?: number;
  readonly modelsAtOnce?: number;
}

/** How a provider is reached and called, be it one for text or for media. */
export type ProviderAccess = Pick<ProviderInstance, "name" | "baseUrl" | "apiKey" | "headers">;

/** What every adapter is given besides its provider. */
export interface AdapterDeps {
  readonly fetch: typeof fetch;
  /** The bytes of a stored file, by its SHA-256. */
  readonly readBlob: (sha256: string) => Promise<Uint8Array>;
  /** Writes one informational line to the backend's log. */
  readonly log: (message: string) => void;
  /** The backend's sign-in to a ChatGPT plan, where it has one. */
  readonly chatgpt?: PlanAccess;
  /** The backend's sign-in to a GitHub Copilot plan, where it has one. */
  readonly copilot?: CopilotAccess;
  /** Absent where the program can't run. */
  readonly claudeCode?: Pick<
    ClaudeCode,
    "listModels" | "perPerson" | "planUsage" | "status" | "stream"
  >;
  /** The link to whoever lends us the provider; null when its record is gone. */
  readonly shared?: { link(providerId: string): Promise<BorrowedProvider | null> };
}

/** A provider that another person's install runs for this one. */
export interface BorrowedProvider {
  /** Ended by a reason, for good. */
  readonly terms: { readonly ended?: string };
  /** The last known ones when the sharer doesn't answer in time. */
  models(timeoutMs?: number): Promise<readonly OfferedModel[]>;
  /** Always ends with a `finish`. The request's files go with it. */
  stream(request: ChatRequest, readBlob: AdapterDeps["readBlob"]): AsyncIterable<StreamEvent>;
}

export type OfferedModel = Pick<
  ListedModel,
  | "modelId"
  | "displayName"
  | "contextLength"
  | "maxOutput"
  | "capabilities"
  | "tier"
  | "effortLevels"
  | "recommendedEffort"
>;
