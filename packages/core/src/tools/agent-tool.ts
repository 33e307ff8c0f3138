import type { RunEvent } from "@velmora/protocol/domain";
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import type { EditPlace, ImagePart, TextPart } from "@velmora/protocol/messages";
import type { PromptTier } from "@velmora/protocol/models";
import type { Mode } from "@velmora/protocol/settings";
import type { JsonSchema, ToolDefinition } from "../providers/model-adapter.ts";

/**
 * One thing the agent can do. Many records are shared by every session, so a record holds no
 * session's state: `run` takes all it needs to know about the call from its context.
 */
export interface AgentTool {
  readonly name: string;
  /** A function must depend on its context alone: equal requests have to stay equal to the byte. */
  readonly description: string | ((context: ToolDescribeContext) => string);
  readonly inputSchema: JsonSchema;
  /** Offered to compact-tier models in place of `inputSchema`. */
  readonly compactSchema?: JsonSchema;
  readonly compactExample?: Readonly<Record<string, unknown>>;
  readonly readOnly: boolean;
  /** Changes something, but may run beside other calls all the same. */
  readonly concurrent?: boolean;
  /** The connector that the tool belongs to: its name can't always be told from the tool's. */
  readonly connector?: string;
  run(input: unknown, context: ToolCallContext): Promise<ToolOutput>;
}

export interface ToolDescribeContext {
  readonly tier: PromptTier;
  readonly mode: Mode;
  /** Whether the same request offers a tool of that name. */
  readonly has: (toolName: string) => boolean;
}

export interface ToolCallContext {
  readonly sessionId: string;
  readonly messageId: string;
  readonly callId: string;
  /** Fires when the person stops the reply. */
  readonly signal: AbortSignal;
  readonly emit: (event: RunEvent) => void;
}

export interface ToolOutput {
  readonly content: readonly (TextPart | ImagePart)[];
  readonly isError?: true;
  readonly generated?: readonly GeneratedImageMeta[];
  readonly saved?: { readonly blob: string; readonly mime: string };
  readonly edit?: EditPlace;
}

export function textOutput(text: string, isError = false): ToolOutput {
  const content = [{ type: "text" as const, text }];
  return isError ? { content, isError } : { content };
}

/** A tool as one request offers it: its description as text, and the schema of the model's tier. */
export function describeTool(tool: AgentTool, context: ToolDescribeContext): DescribedTool {
  const compact = context.tier === "compact" ? tool.compactSchema : undefined;
  const { description } = tool;
  return {
    ...tool,
    inputSchema: compact ?? tool.inputSchema,
    description: typeof description === "function" ? description(context) : description,
  };
}

export type DescribedTool = AgentTool & { readonly description: string };

/** What a model is told of a tool. */
export const toolDef = ({ name, description, inputSchema }: ToolDefinition): ToolDefinition => ({
  name,
  description,
  inputSchema,
});
