/*
 * Shortens a connector tool's description for the compact tier on a copy; other tools come back as
 * the same object.
 */
import type { PromptTier } from "@velmora/protocol/models";
import { cutText } from "../../cut-text.ts";
import type { DescribedTool } from "../../tools/agent-tool.ts";
import { isConnectorTool } from "../../tools/connector-tool.ts";

const COMPACT_CONNECTOR_CHARS = 200;

/** Models with short contexts read only the first sentence about a connector's tool. */
export function compactConnector(tool: DescribedTool, tier: PromptTier): DescribedTool {
  if (tier !== "compact" || !isConnectorTool(tool)) return tool;
  const description = tool.description.trim();
  // The mark must precede whitespace or the end, so "v1.2" doesn't end a sentence.
  const [sentence] = /^.*?[.!?](?=\s|$)/s.exec(description) ?? [description];
  if (sentence.length <= COMPACT_CONNECTOR_CHARS) return { ...tool, description: sentence };
  return { ...tool, description: `${cutText(sentence, COMPACT_CONNECTOR_CHARS - 1)}…` };
}
