import type { ContextUsage } from "@velmora/protocol/domain";
import type { Message, Part } from "@velmora/protocol/messages";
import { isSkillList } from "../../extensions/skill-list.ts";
import type { SystemBlock, ToolDefinition } from "../../providers/model-adapter.ts";
import { toolDef } from "../../tools/agent-tool.ts";
import { isConnectorTool } from "../../tools/connector-tool.ts";
import { plausible } from "./calibration.ts";

/** What an image or document counts: 1,500 tokens. */
const MEDIA_CHARS = 6_000;
/** What a message counts besides its parts. */
const MESSAGE_OVERHEAD_CHARS = 12;

/** The characters of a request. */
export interface RequestSize {
  readonly fixed: Readonly<Record<FixedCategory, number>>;
  /** For each message, in their order. */
  readonly messages: readonly number[];
}

type FixedCategory = Exclude<keyof ContextUsage["categories"], "messages">;

export function requestSize(
  system: readonly SystemBlock[],
  tools: readonly ToolDefinition[],
  messages: readonly Message[],
): RequestSize {
  const fixed = { systemPrompt: 0, systemTools: 0, mcpTools: 0, skills: 0 };
  for (const { text } of system) {
    fixed[isSkillList(text) ? "skills" : "systemPrompt"] += text.length;
  }
  for (const tool of tools) {
    const chars = JSON.stringify(toolDef(tool)).length;
    fixed[isConnectorTool(tool) ? "mcpTools" : "systemTools"] += chars;
  }
  return { fixed, messages: messages.map(messageChars) };
}

export function requestChars({ fixed, messages }: RequestSize): number {
  return sum(Object.values(fixed)) + sum(messages);
}

export function messageChars({ parts }: Pick<Message, "parts">): number {
  return MESSAGE_OVERHEAD_CHARS + sum(parts.map(partChars));
}

export function partChars(part: Part): number {
  switch (part.type) {
    case "text":
    case "context":
      return part.text.length;
    case "thinking":
      return part.redacted ? 0 : part.text.length;
    case "tool_call":
      return part.name.length + JSON.stringify(part.input ?? {}).length;
    case "tool_result":
      return sum(
        part.content.map((item) => (item.type === "text" ? item.text.length : MEDIA_CHARS)),
      );
    case "image":
    case "document":
      return MEDIA_CHARS;
  }
}

export interface MeasureOptions {
  /** The model's ref. */
  readonly model: string;
  readonly charsPerToken: number;
  /** The length of the context window. */
  readonly limit: number;
  readonly threshold: number;
  /** The provider's own count of the whole request. */
  readonly exact?: number;
  /** The last request that was answered, which may have left out what is measured now. */
  readonly answered?: AnsweredRequest | undefined;
}

export interface AnsweredRequest {
  readonly chars: number;
  /** The last of its messages, which the reply follows. */
  readonly lastMessageId: string | undefined;
}

/** How much of the window the request fills. */
export function contextUsage(
  size: RequestSize,
  messages: readonly Message[],
  options: MeasureOptions,
): ContextUsage {
  const { charsPerToken, limit, threshold, exact } = options;
  const tokens = (chars: number) => Math.ceil(chars / charsPerToken);
  const { systemPrompt, systemTools, mcpTools, skills } = size.fixed;
  const fixed = {
    systemPrompt: tokens(systemPrompt),
    systemTools: tokens(systemTools),
    mcpTools: tokens(mcpTools),
    skills: tokens(skills),
  };
  const fixedTokens = sum(Object.values(fixed));
  const estimate = exact ?? sinceLastReply(size, messages, options) ?? tokens(requestChars(size));
  const used = Math.max(estimate, fixedTokens);
  return {
    used,
    limit,
    threshold,
    categories: { ...fixed, messages: used - fixedTokens },
    charsPerToken: Math.round(charsPerToken * 100) / 100,
  };
}

/**
 * The tokens that the provider counted for the model's last reply, and an estimate of what came
 * after it; undefined without such a reply, or when its count can't be that of this history.
 */
function sinceLastReply(
  size: RequestSize,
  messages: readonly Message[],
  { model, charsPerToken, answered }: MeasureOptions,
): number | undefined {
  const [first] = messages;
  // What a summary leaves standing was counted together with all that it now replaces.
  const summarizedAt = first?.kind === "compaction_summary" ? first.createdAt : -1;
  const index = messages.findLastIndex(
    (message) =>
      message.role === "assistant" &&
      message.usage !== null &&
      message.model === model &&
      message.createdAt > summarizedAt,
  );
  const usage = messages[index]?.usage;
  if (!usage) return undefined;
  const input = usage.input + (usage.cacheRead ?? 0) + (usage.cacheWrite ?? 0);
  const charsBefore = requestChars({ ...size, messages: size.messages.slice(0, index) });
  const isItsReply = answered?.lastMessageId === messages[index - 1]?.id;
  const charsThen = answered && isItsReply ? answered.chars : charsBefore;
  if (!plausible(charsThen, input)) return undefined;
  const charsSince = sum(size.messages.slice(index + 1)) + charsBefore - charsThen;
  return input + usage.output + Math.ceil(charsSince / charsPerToken);
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);
