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
  const single = all === "" ? [] : all.split(/\s+/);
  let takesArguments = false;
  const body = skillBody(text).replace(
    /\$\{(\w+)\}|\$ARGUMENTS|\$(\d+)/g,
    (placeholder: string, variable: string | undefined, number: string | undefined) => {
      if (variable !== undefined) return variables.get(variable) ?? placeholder;
      takesArguments = true;
      return number === undefined ? all : (single[Number(number) - first] ?? "");
    },
  );
  return all === "" || takesArguments ? body : `${body}\n\nARGUMENTS: ${all}`;
}
