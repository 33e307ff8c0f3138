/*
 * Turns a named prompt template into text in three passes: guards are resolved against the
 * context, placeholders are filled, and leftover blank lines are collapsed. Conditions nobody
 * recognises come back as "unknown", which makes resolveGuards throw with the template's name.
 */
import { artifactExamples, toolExamples } from "./example-calls.ts";
import { type ConditionTest, collapseBlankLines, resolveGuards } from "./guards.ts";
import { isOffered, type PromptContext, promptSize } from "./prompt-context.ts";
import { isBuiltinTool, render, template } from "./template.ts";

/** A template of the system prompt as the session's model reads it. */
export function fillTemplate(name: string, context: PromptContext): string {
  // Guards go first, so guard marks inside the inserted examples are never evaluated as
  // conditions.
  const guarded = resolveGuards(template(name, context.overrides), conditionsOf(context), name);
  const filled = render(guarded, {
    app: "Velmora",
    tool_examples: toolExamples(context),
    artifact_examples: artifactExamples(context),
  });
  // A placeholder that stays empty leaves its line behind.
  return collapseBlankLines(filled);
}

function conditionsOf(context: PromptContext): ConditionTest {
  return (condition) => {
    // `mode=a|b` gives key `mode` and value `a|b`; a bare word leaves value undefined and is
    // tested further down as a flag or tool name.
    const [key, value] = condition.split("=", 2);
    if (value !== undefined) {
      if (key === "mode") return value.split("|").includes(context.mode);
      if (key === "tier") return value === context.tier;
      return key === "size" ? value === promptSize(context) : "unknown";
    }
    if (condition === "safeguards") return context.safeguards !== undefined;
    if (condition === "effort") return context.hasEffortControl;
    return isBuiltinTool(condition) ? isOffered(context, condition) : "unknown";
  };
}
