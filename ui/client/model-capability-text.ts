/*
 * Puts a model's state into one line: the reason why it can't be used, or else its context size
 * and notable abilities.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { isUnavailableModel } from "./model-groups.ts";

/** What a model can do, in one line, or why it can't be used now. */
export function modelCapabilityText(model: ModelInfo): string {
  // This catches only models without `personal`, which leaves those on a person's computer to the
  // next check.
  if (isUnavailableModel(model)) return "Its provider can’t be reached right now";
  if (model.available === false)
    return `${model.personal?.deviceName || "Its computer"} isn’t connected`;
  const { vision, reasoning, tools } = model.capabilities;
  return [
    `${formatContextSize(model.contextLength)} context`,
    vision && "vision",
    reasoning !== "none" && "reasoning",
    tools === "prompted" && "prompted tools",
    tools === "none" && "no tools",
    model.free && "free",
  ]
    .filter(Boolean)
    .join(" · ");
}

/** 131,072 as "131K", 1,048,576 as "1M". */
export function formatContextSize(tokens: number): string {
  // 1,048,576 gives "1.0", which is cut to "1M"; 1,500,000 stays "1.5M".
  if (tokens >= 1_000_000) return `${(tokens / 1_000_000).toFixed(1).replace(/\.0$/, "")}M`;
  return tokens >= 1000 ? `${Math.round(tokens / 1000)}K` : String(tokens);
}
