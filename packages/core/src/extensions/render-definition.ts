import { skillBody } from "./front-matter.ts";

/** What a loaded skill tells the model. */
export function renderSkill(
  { dir, pluginRoot = "" }: { readonly dir: string; readonly pluginRoot?: string | undefined },
  text: string,
  args: string,
  projectDir: string,
  sessionId: string,
): string {
  const variables = new Map([
    ["CLAUDE_SKILL_DIR", dir],
    ["CLAUDE_PLUGIN_ROOT", pluginRoot],
    ["CLAUDE_PROJECT_DIR", projectDir],
    ["CLAUDE_SESSION_ID", sessionId],
  ]);
  const filled = filledIn(text, args, 0, variables);
  return `Base directory for this skill: ${dir}\n\n${filled}`;
}

/** What a person's `/name args` stands for. */
export function renderCommand(text: string, args: string, pluginRoot = ""): string {
  return filledIn(text, args, 1, new Map([["CLAUDE_PLUGIN_ROOT", pluginRoot]]));
}

/** After a backslash, it is meant as it stands. */
const PLACEHOLDER = /\\(\$(?:ARGUMENTS|\d|\{))|\$\{(\w+)\}|\$ARGUMENTS(?:\[(\d+)\])?|\$(\d+)/g;

/** The arguments one by one; what stands in quotes is one of them. */
function separately(args: string): string[] {
  const found = args.matchAll(/"([^"]*)"(?!\S)|'([^']*)'(?!\S)|\S+/g);
  return [...found].map(([whole, double, single]) => double ?? single ?? whole);
}

/**
 * The body with all its placeholders filled in at once: what stands for one may look like another.
 * Arguments that it has no place for follow it.
 */
function filledIn(
  text: string,
  args: string,
  /** The number that stands for the first argument. */
  first: 0 | 1,
  variables: ReadonlyMap<string, string>,
): string {
  const all = args.trim();
  const single = separately(all);
  let takesArguments = false;
  const body = skillBody(text).replace(
    PLACEHOLDER,
    (placeholder: string, ...found: (string | undefined)[]) => {
      const [escaped, variable, index, number] = found;
      if (escaped !== undefined) return escaped;
      if (variable !== undefined) return variables.get(variable) ?? placeholder;
      takesArguments = true;
      if (index !== undefined) return single[Number(index)] ?? "";
      return number === undefined ? all : (single[Number(number) - first] ?? "");
    },
  );
  return all === "" || takesArguments ? body : `${body}\n\nARGUMENTS: ${all}`;
}
