import type { PermissionContext, PermissionRules } from "./permission-decision.ts";

/** What a plain chat is judged by: it has no folder, so only rules for connectors count. */
export function connectorContext(rules: PermissionRules, home: string): PermissionContext {
  const forConnectors = (list: readonly string[]) =>
    list.filter((rule) => rule.startsWith("mcp__"));
  return {
    mode: "default",
    rules: {
      allow: forConnectors(rules.allow),
      ask: forConnectors(rules.ask),
      deny: forConnectors(rules.deny),
    },
    cwd: home,
    home,
    projectRoot: null,
    roots: [],
    isReadOnly: (toolName) => !toolName.startsWith("mcp__"),
  };
}
