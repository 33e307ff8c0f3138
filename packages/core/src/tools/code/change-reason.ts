/*
 * Extends a tool's description, schema and compact example with a reason, on a copy that leaves
 * the given tool unchanged.
 */
import { rec } from "../../loose-values.ts";
import { type AgentTool, describeTool } from "../agent-tool.ts";

const COMPACT_LINE = "- reason: why the change is needed, in one short sentence.";
const FULL_LINE =
  "- Fill in reason on every call: one short sentence on why the change is needed. The person reads it when they are asked to approve the change.";

/** An Edit or Write that also asks the model why it makes the change; the tool itself ignores it. */
export function withChangeReason(tool: AgentTool): AgentTool {
  const { inputSchema, compactExample } = tool;
  // Added to the properties only, not to the schema's required list, so a call without it still
  // fits the schema.
  const reason = {
    type: "string",
    description:
      "Why the change is needed, in one short sentence that the person reads before approving it.",
  };
  return {
    ...tool,
    description: (context) => {
      const line = context.tier === "compact" ? COMPACT_LINE : FULL_LINE;
      // The tool's own description is resolved for the same context first, so its tier still
      // decides the text above this line.
      return `${describeTool(tool, context).description}\n${line}`;
    },
    inputSchema: { ...inputSchema, properties: { ...rec(inputSchema.properties), reason } },
    ...(compactExample && {
      compactExample: { ...compactExample, reason: "<why, in one short sentence>" },
    }),
  };
}
