const rulePattern = /^([A-Za-z_][\w-]*(?:__[\w-]+__[\w*-]+)?)(?:\s*\((.*)\))?$/s;

/** Why a text is no permission rule, as a sentence for the person; undefined when it is one. */
export function validatePermissionRule(rule: string): string | undefined {
  const [, tool, specifier] = rulePattern.exec(rule) ?? [];
  if (!tool) return "Write a rule as Tool or Tool(specifier), like Bash(npm test *).";
  if (!tool.startsWith("mcp__") && !/^[A-Z]/.test(tool))
    return "Tool names start with a capital letter, like Bash, Read or WebFetch.";
  if (tool === "WebFetch" && specifier !== undefined && !specifier.startsWith("domain:"))
    return "WebFetch rules name a domain, like WebFetch(domain:example.com).";
  return undefined;
}

/** The same for a folder outside a session's own. */
export const validateDirectory = (path: string) =>
  /^(\/|[A-Za-z]:[\\/]|\\\\)/.test(path)
    ? undefined
    : "Use an absolute path, like /srv/shared or C:\\Shared.";
