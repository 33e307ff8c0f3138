import { mcpRuleCovers, mcpToolName } from "@velmora/protocol/mcp";

export type ToolPolicy = "allow" | "ask" | "deny";

/** The system's permission rules, in the order in which they are rewritten. */
export type PermissionLists = Readonly<Record<ToolPolicy, readonly string[]>>;

const prefixOf = (server: string) => mcpToolName(server, "");
/** `mcp__server` or `mcp__server__*`: for all tools of exactly this server. */
const isForAllOf = (entry: string, server: string) =>
  [prefixOf(server).slice(0, -2), `${prefixOf(server)}*`].includes(entry);

/** What all of a connector's tools are held to, if there is a rule for them. */
export function serverPolicy(lists: PermissionLists, server: string): ToolPolicy | undefined {
  // A rule that holds back also does so for servers whose name only begins with the one it names.
  const covers = (entry: string) => mcpRuleCovers(entry, `${prefixOf(server)}*`);
  if (lists.deny.some(covers)) return "deny";
  if (lists.ask.some(covers)) return "ask";
  return lists.allow.some((entry) => isForAllOf(entry, server)) ? "allow" : undefined;
}

/** When a tool may run, by the rule of its own and the one for all tools of its connector. */
export function toolPolicy(lists: PermissionLists, server: string, rule: string): ToolPolicy {
  const all = serverPolicy(lists, server);
  if (all === "deny" || lists.deny.includes(rule)) return "deny";
  if (all === "ask") return "ask";
  if (lists.allow.includes(rule)) return "allow";
  return all === "allow" && !lists.ask.includes(rule) ? "allow" : "ask";
}

/** The lists after a choice for one tool. Asking is what happens without a rule. */
export function withPolicy(
  lists: PermissionLists,
  server: string,
  rule: string,
  policy: ToolPolicy,
): PermissionLists {
  const needsRule = policy !== "ask" || serverPolicy(lists, server) === "allow";
  const next = (list: ToolPolicy) => [
    ...lists[list].filter((entry) => entry !== rule),
    ...(list === policy && needsRule ? [rule] : []),
  ];
  return { allow: next("allow"), ask: next("ask"), deny: next("deny") };
}

/**
 * The lists without the rules of a connector that is gone. The rules of `github__x` begin like those
 * of `github`, and stay while there is such a connector.
 */
export function withoutServer(
  lists: PermissionLists,
  server: string,
  others: readonly string[],
): PermissionLists {
  const isAbout = (entry: string, name: string) =>
    entry === prefixOf(name).slice(0, -2) || entry.startsWith(prefixOf(name));
  const longer = others.filter((name) => prefixOf(name).startsWith(prefixOf(server)));
  const rest = (list: readonly string[]) =>
    list.filter((entry) => !isAbout(entry, server) || longer.some((name) => isAbout(entry, name)));
  return { allow: rest(lists.allow), ask: rest(lists.ask), deny: rest(lists.deny) };
}
