import { mcpRuleCovers } from "@velmora/protocol/mcp";
import { type PathOps, pathOps } from "../fs/path-ops.ts";
import { bashMatches, type CommandPattern, commandPattern } from "./command-pattern.ts";
import { globMatches } from "./glob-matches.ts";
import type { JudgedCall, PermissionContext } from "./permission-decision.ts";
import { trimBlanks } from "./shell/simple-commands.ts";

/** A rule such as `Bash(npm test *)`. */
export interface PermissionRule {
  /** The rule as it was written, for decisions to quote. */
  readonly source: string;
  readonly tool: string;
  readonly specifier?: string;
  /** The specifier of a `Bash` rule. */
  readonly command?: CommandPattern;
}

export type PathContext = Pick<PermissionContext, "cwd" | "home" | "projectRoot" | "flavor">;

export const EDIT_TOOLS: ReadonlySet<string> = new Set([
  "Edit",
  "Write",
  "MultiEdit",
  "NotebookEdit",
  "SaveImage",
  "SaveVideo",
  "SaveAudio",
]);

const AGENT_TOOLS: ReadonlySet<string> = new Set(["Agent", "Task"]);

/** Rules for one of these names cover all of the tools. */
const FAMILIES: Readonly<Record<string, ReadonlySet<string>>> = {
  Edit: EDIT_TOOLS,
  Read: new Set(["Read", "Glob", "Grep"]),
  Agent: AGENT_TOOLS,
  Task: AGENT_TOOLS,
};

/** Every call is judged by all rules, which hardly ever change. */
const parsedRules = new Map<string, PermissionRule | undefined>();
const MAX_PARSED_RULES = 10_000;

/** Undefined for a text that is no rule. */
export function parseRule(text: string): PermissionRule | undefined {
  const known = parsedRules.get(text);
  if (known || parsedRules.has(text)) return known;
  if (parsedRules.size >= MAX_PARSED_RULES) parsedRules.clear();
  const rule = readRule(text);
  parsedRules.set(text, rule);
  return rule;
}

function readRule(source: string): PermissionRule | undefined {
  const match = /^\s*([A-Za-z_][\w-]*\*?)\s*(?:\((.*)\)\s*)?$/s.exec(source);
  const [, tool, specifier] = match ?? [];
  // Only a connector's tools can be named by a pattern.
  const isName = tool && (!tool.endsWith("*") || /^mcp__[\w-]+__/.test(tool));
  if (!isName) return undefined;
  if (!specifier) return { source, tool };
  return {
    source,
    tool,
    specifier,
    ...(tool === "Bash" ? { command: commandPattern(specifier) } : {}),
  };
}

/**
 * Whether a rule covers a call. `anyCase` lets paths match whatever their letter case, as they do
 * on some disks: a rule that forbids `.env` also has to stop `.ENV`.
 */
export function ruleMatches(
  { tool, specifier, command }: PermissionRule,
  { name, input }: JudgedCall,
  context: PathContext,
  anyCase = false,
): boolean {
  if (tool.startsWith("mcp__")) return mcpRuleCovers(tool, name);
  if (name !== tool && !FAMILIES[tool]?.has(name)) return false;
  if (specifier === undefined) return true;
  switch (tool) {
    case "Bash":
      return (
        !!command &&
        typeof input.command === "string" &&
        bashMatches(command, trimBlanks(input.command))
      );
    case "Read":
    case "Edit": {
      const path = callPath({ name, input }, context);
      return path !== undefined && pathMatches(specifier, path, context, anyCase);
    }
    case "WebFetch":
      return domainMatches(specifier, input.url);
    case "Agent":
    case "Task":
      return input.subagent_type === specifier;
    case "Skill": {
      const { skill } = input;
      return typeof skill === "string" && (skill === specifier || skill.endsWith(`:${specifier}`));
    }
    default:
      return false;
  }
}

function domainMatches(specifier: string, url: unknown): boolean {
  if (!specifier.startsWith("domain:") || typeof url !== "string") return false;
  const domain = specifier.slice("domain:".length).toLowerCase();
  // A dot at the end names the same host.
  const host = URL.parse(url)?.hostname.toLowerCase().replace(/\.$/, "");
  return host !== undefined && (host === domain || host.endsWith(`.${domain}`));
}

/** The path that a call names, from the field that its tool reads. */
export function pathInput({ name, input }: JudgedCall): unknown {
  const searches = name === "Glob" || name === "Grep";
  const ownField = searches ? input.path : name === "NotebookEdit" && input.notebook_path;
  return ownField || (input.file_path ?? input.path ?? input.notebook_path);
}

/** The absolute path that a call works on. Searches without a path are in the working folder. */
export function callPath(
  call: JudgedCall,
  { cwd, flavor }: Pick<PathContext, "cwd" | "flavor">,
): string | undefined {
  const path = pathInput(call);
  if (typeof path === "string") return pathOps(flavor).absolute(path, cwd);
  return call.name === "Glob" || call.name === "Grep" ? cwd : undefined;
}

/**
 * Whether a path specifier covers a path. `//x` is an absolute path, `~/x` one in the home folder,
 * `/x` one in the project, and anything else one in the working folder.
 */
function pathMatches(
  specifier: string,
  path: string,
  context: PathContext,
  anyCase = false,
): boolean {
  const ops = pathOps(context.flavor);
  const fold = (text: string) => (anyCase || ops.flavor === "win32" ? text.toLowerCase() : text);
  const { glob, full, pattern } = pathGlob(specifier, context);
  const key = fold(ops.key(path));
  if (globMatches(fold(glob), key)) return true;
  return !/[*?[]/.test(pattern) && ops.below(key, fold(full));
}

/** The absolute glob that a path specifier stands for. */
export function pathGlob(
  specifier: string,
  context: PathContext,
): { glob: string; full: string; pattern: string } {
  const ops = pathOps(context.flavor);
  const written = ops.flavor === "win32" ? specifier.replaceAll("\\", "/") : specifier;
  const { full, pattern } = anchored(written, context, ops);
  const isName = !/^(?:[/~]|\.\/)/.test(written) && !pattern.includes("/");
  const glob = isName ? ops.key(ops.absolute(`**/${pattern}`, context.cwd)) : full;
  return { glob, full, pattern };
}

function anchored(
  specifier: string,
  { cwd, home, projectRoot }: PathContext,
  ops: PathOps,
): { full: string; pattern: string } {
  const under = (base: string, pattern: string) => ({
    full: ops.key(pattern === "" ? base : ops.absolute(`./${pattern}`, base)),
    pattern,
  });
  if (specifier.startsWith("//")) {
    const pattern = specifier.slice(2);
    return { full: /^[A-Za-z]:/.test(pattern) ? pattern : `/${pattern}`, pattern };
  }
  if (specifier === "~" || specifier.startsWith("~/")) return under(home, specifier.slice(2));
  if (specifier.startsWith("/")) return under(projectRoot ?? cwd, specifier.slice(1));
  return under(cwd, specifier.replace(/^\.\//, ""));
}
