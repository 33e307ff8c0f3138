import type { ProviderType } from "@velmora/protocol/models";

/** Their memory is none of ours to share out. */
export const HOSTED_PROVIDER_TYPES: readonly ProviderType[] = [
  "anthropic",
  "openai",
  "chatgpt",
  "copilot",
  "claude-code",
  "shared",
  "mistral",
  "mistral-vibe",
];
