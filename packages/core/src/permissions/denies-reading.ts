import type { PermissionContext } from "./permission-decision.ts";
import { parseRule, ruleMatches } from "./permission-rule.ts";

/** Whether a rule forbids models to read a file, whichever way they would get it. */
export function deniesReading(path: string, context: PermissionContext): boolean {
  const call = { name: "Read", input: { file_path: path } };
  return context.rules.deny.some((text) => {
    const rule = parseRule(text);
    return !!rule && ruleMatches(rule, call, context, true);
  });
}
