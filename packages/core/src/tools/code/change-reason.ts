import type { AgentTool } from "../agent-tool.ts";

/** An Edit or Write that also asks the model why it makes the change. */
export function withChangeReason(tool: AgentTool): AgentTool {
  return tool;
}
