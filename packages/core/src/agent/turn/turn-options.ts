import type { RunEvent } from "@velmora/protocol/domain";
import type {
  Message,
  MessageError,
  Part,
  StopReason,
  ToolCallPart,
  Usage,
} from "@velmora/protocol/messages";
import type { Effort, ModelInfo } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import type { ModelAdapter, QueueOptions, SystemBlock } from "../../providers/model-adapter.ts";
import type { DescribedTool, ToolOutput } from "../../tools/agent-tool.ts";

/** All that one turn of a conversation needs. The turn only reads it, so it serves several turns. */
export interface TurnOptions {
  /** The session whose active branch the turn continues. */
  readonly sessionId: string;
  /** In a shared session, the participant for whom the replies are written. */
  readonly author?: string;
  readonly repo: TurnRepo;
  readonly adapter: Pick<ModelAdapter, "type" | "stream">;
  readonly model: Pick<ModelInfo, "ref" | "modelId" | "contextLength">;
  readonly system: readonly SystemBlock[];
  readonly tools: readonly DescribedTool[];
  /** Replaces `tools`; asked again before every request and every step's calls. */
  readonly availableTools?: () => readonly DescribedTool[];
  readonly maxSteps?: number;
  readonly effort: Effort | null;
  readonly temperature?: number;
  /** Stops the run. */
  readonly signal: AbortSignal;
  readonly queue?: QueueOptions;
  readonly emit: (event: RunEvent) => void;
  /**
   * Hands out the parts of the reply that streams: one list, which grows, and is emptied when the
   * reply starts over. Null ends that view.
   */
  readonly live?: (messageId: string, parts: readonly Part[] | null) => void;
  /** Makes the next request's history. What it throws ends the turn. */
  readonly prepare: () => Promise<PreparedRequest>;
  /** Sees to it that the next `prepare` answers less, after a request overflowed the window. */
  readonly recoverOverflow?: (refusal: MessageError) => void | Promise<void>;
  /** Decides whether a call may run; without it, every call may. */
  readonly authorize?: (
    call: ToolCall,
    tool: DescribedTool,
    messageId: string,
  ) => Promise<AccessVerdict>;
  /** Asked before every model request. */
  readonly admit?: () => Promise<Admission>;
  readonly afterTool?: (call: ToolCall, output: ToolOutput) => Promise<ToolOutput>;
  /** Adds a note that tells the model that the output limit cut its last message. */
  readonly onOutputCut?: () => Promise<void>;
  readonly onUsage?: (usage: Usage, messageId: string) => void;
  readonly clock?: Pick<Clock, "now" | "sleep" | "every">;
  /** A fraction from 0 up to, but not including, 1. */
  readonly random?: () => number;
}

export interface TurnResult {
  readonly stopReason: StopReason;
  readonly error: MessageError | null;
  /** The last reply that the turn wrote, if any. */
  readonly lastAssistantId: string | null;
}

export interface PreparedRequest {
  /** The history exactly as the request sends it. */
  readonly messages: readonly Message[];
  readonly maxOutputTokens: number;
}

/** Leave to make one request, given back with `release`; or why there is none. */
export type Admission =
  { readonly release: () => void; readonly error?: undefined } | { readonly error: MessageError };

export type ToolCall = Readonly<Pick<ToolCallPart, "id" | "name" | "input">>;

export type AccessVerdict =
  /** `input` takes the place of the call's own. */
  | { readonly allow: true; readonly input?: unknown }
  /** `message` tells the model why. */
  | { readonly allow: false; readonly message: string };

/** What a turn does with the store of conversations. */
export interface TurnRepo {
  getRow(sessionId: string): Promise<{ readonly headMessageId: string | null } | undefined>;
  /** Stores the message and makes it the session's head. */
  insertMessage(message: Omit<Message, "createdAt">): Promise<Message>;
  updateMessage(
    id: string,
    patch: Partial<Pick<Message, "parts" | "usage" | "stopReason" | "error">>,
  ): Promise<void>;
  update(sessionId: string, patch: { readonly headMessageId: string | null }): Promise<unknown>;
  reparent(id: string, parentId: string | null): Promise<void>;
  /** Removes one message that has nothing below it. */
  deleteMessage(id: string): Promise<void>;
}
