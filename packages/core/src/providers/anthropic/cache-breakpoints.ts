import {
  type AnthropicMessage,
  type Cacheable,
  isThinking,
  type TextBlock,
} from "./anthropic-messages.ts";

/** The most that one request may carry. */
const MAX_BREAKPOINTS = 4;
const EPHEMERAL = { type: "ephemeral" } as const;

export interface CacheableRequest {
  /** With the blocks that are wanted as breakpoints. */
  readonly system: readonly { readonly block: TextBlock; readonly cache: boolean }[];
  readonly tools: readonly Cacheable[];
  readonly messages: readonly AnthropicMessage[];
}

/** Marks up to where the service keeps the prompt: what rarely changes first, then the conversation. */
export function applyCacheControl({ system, tools, messages }: CacheableRequest): void {
  const flagged = system.filter(({ cache }) => cache).map(({ block }) => block);
  const final = messages.at(-1);
  const previousUser = messages.slice(0, -1).findLast(({ role }) => role === "user");
  [
    ...(flagged.length > 0 ? flagged : tools.slice(-1)),
    ...lastCacheable(final),
    // The previous request ended there, so this is what the service has kept.
    ...lastCacheable(previousUser),
  ]
    .slice(0, MAX_BREAKPOINTS)
    .forEach((block) => {
      block.cache_control = EPHEMERAL;
    });
}

function lastCacheable(message: AnthropicMessage | undefined): Cacheable[] {
  return message?.content.filter((block) => !isThinking(block)).slice(-1) ?? [];
}
