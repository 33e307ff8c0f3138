import { pathOps } from "../fs/path-ops.ts";
import { bashCommand } from "./bash-command.ts";
import type { JudgedCall } from "./permission-decision.ts";
import { EDIT_TOOLS, pathInput } from "./permission-rule.ts";
import { type RuleContext, suggestCommandRule } from "./suggest-command-rule.ts";

/** The rule that a permission card offers under "Always allow"; empty when the call can't have one. */
export function suggestRule(call: JudgedCall, context: RuleContext): string {
  const { name, input } = call;
  if (name.startsWith("mcp__")) return name;
  const command = name === "Bash" ? bashCommand(call) : undefined;
  if (command !== undefined) return suggestCommandRule(command, context);
  if (name === "WebFetch" && typeof input.url === "string") {
    const host = URL.parse(input.url)?.hostname;
    return host ? `WebFetch(domain:${host})` : "WebFetch";
  }
  const outside = pathRule(call, context);
  if (outside !== undefined) return outside;
  if (EDIT_TOOLS.has(name)) return editRule(input, context);
  if ((name === "Agent" || name === "Task") && typeof input.subagent_type === "string") {
    return `Agent(${input.subagent_type})`;
  }
  if (name === "Skill" && typeof input.skill === "string") return `Skill(${input.skill})`;
  return name;
}

function editRule(input: JudgedCall["input"], { cwd, projectRoot, flavor }: RuleContext): string {
  const path = input.file_path ?? input.notebook_path;
  if (typeof path !== "string") return "Edit";
  const ops = pathOps(flavor);
  const relative = ops.relative(ops.absolute(path, cwd), projectRoot ?? cwd);
  if (relative === undefined) return "Edit";
  const folder = relative.slice(0, Math.max(relative.lastIndexOf("/"), 0));
  return folder === "" ? "Edit(/*)" : `Edit(/${literal(folder)}/**)`;
}

/** A star in a name would cover every folder beside it; of the patterns, `?` covers it most closely. */
const literal = (path: string) => path.replaceAll("*", "?");

/** The rule for the folder of a path outside the project; undefined for any other call, empty for a disk. */
function pathRule(call: JudgedCall, { cwd, projectRoot, flavor }: RuleContext): string | undefined {
  const searches = call.name === "Glob" || call.name === "Grep";
  const isEdit = EDIT_TOOLS.has(call.name);
  const path = pathInput(call);
  if ((!isEdit && !searches && call.name !== "Read") || typeof path !== "string") return undefined;

  const ops = pathOps(flavor);
  const absolute = ops.absolute(path, cwd);
  if (ops.within(absolute, projectRoot ?? cwd)) return undefined;
  const key = ops.key(absolute).replace(/^\//, "");
  // One look at the top of a disk is no leave to read all of it.
  if (/^(?:[A-Za-z]:\/?)?$/.test(key)) return "";
  // Stars would leave out the folder itself, by which a search is judged.
  if (searches) return `Read(//${literal(key)})`;
  const folder = key.slice(0, Math.max(key.lastIndexOf("/"), 0));
  const isBareDrive = /^[A-Za-z]:$/.test(folder);
  const covered = folder === "" || isBareDrive ? literal(key) : `${literal(folder)}/**`;
  return `${isEdit ? "Edit" : "Read"}(//${covered})`;
}
