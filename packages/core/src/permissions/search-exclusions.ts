import { pathOps } from "../fs/path-ops.ts";
import { globMatches } from "./glob-matches.ts";
import type { JudgedCall, PermissionContext } from "./permission-decision.ts";
import { parseRule, pathGlob } from "./permission-rule.ts";

/**
 * A search of file contents without the files that rules forbid to read. It is judged by its folder
 * alone, and would show what they hold all the same.
 */
export function withoutDenied(
  call: JudgedCall,
  /** The folder that is searched, as it is really called. */
  folder: string,
  context: PermissionContext,
): JudgedCall {
  const searched = pathOps(context.flavor).key(folder);
  const excluded = context.rules.deny.flatMap((text) => {
    const rule = parseRule(text);
    if (rule?.tool !== "Read" || rule.specifier === undefined) return [];
    const below = globBelow(searched, pathGlob(rule.specifier, context).glob);
    return below === undefined ? [] : `!/${searchPattern(below)}`;
  });
  if (excluded.length === 0) return call;
  const { glob } = call.input;
  const patterns = [...(typeof glob === "string" ? [glob] : []), ...excluded];
  return { ...call, input: { ...call.input, glob: patterns.join(" ") } };
}

/** What an absolute glob means from a folder on; undefined when it means nothing there. */
function globBelow(folder: string, glob: string): string | undefined {
  const parts = glob.toLowerCase().split("/");
  for (const name of folder.toLowerCase().replace(/\/$/, "").split("/")) {
    const part = parts.shift();
    // From two stars on, a glob may reach through any folders.
    if (part === undefined || !globMatches(part.replace(/\*\*.*/, "*"), name)) return undefined;
    if (part.includes("**")) return ["**", ...parts].join("/");
  }
  return parts.join("/") || undefined;
}

/**
 * In the way of searches, which know more signs than rules and put blanks between patterns. Letters
 * match in either case, as in every rule that forbids.
 */
const searchPattern = (glob: string) =>
  glob
    .replace(/[^\w*?/.-]/g, "?")
    .replace(/[a-z]/g, (letter) => `[${letter}${letter.toUpperCase()}]`);
