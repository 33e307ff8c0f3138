import { join, relative } from "node:path";
import type { NodeWorkspaceFs } from "../fs/local-files.ts";
import { BUILTIN_TOOLS } from "../tools/builtin-tools.ts";
import { defaultTemplates } from "./default-templates.ts";
import { type ConditionTest, resolveGuards } from "./guards.ts";

/** The administrator's own texts in place of the built-in ones, by template name. */
export type TemplateOverrides = ReadonlyMap<string, string>;

export type TemplateVars = Readonly<Record<string, string>>;

export function template(name: string, overrides: TemplateOverrides): string {
  const text = overrides.get(name) ?? defaultTemplates.get(name);
  if (text === undefined) throw new Error(`Unknown prompt template ${name}`);
  return text;
}

export function hasTemplate(name: string, overrides: TemplateOverrides): boolean {
  return overrides.has(name) || defaultTemplates.has(name);
}

/** Fills the text's `{{placeholders}}`. What is put in stays as it is, braces included. */
export function render(text: string, vars: TemplateVars): string {
  const values = new Map(Object.entries(vars));
  return text.replace(/\{\{(\w+)\}\}/g, (_, name: string) => values.get(name) ?? "").trim();
}

/**
 * A finished note for the model. A guard in it may ask whether a variable has a text, and, when the
 * offered tools are given, whether a built-in tool is among them.
 */
export function renderNote(
  name: string,
  vars: TemplateVars,
  overrides: TemplateOverrides,
  tools?: readonly string[],
): string {
  const holds: ConditionTest = (condition) => {
    if (Object.hasOwn(vars, condition)) return vars[condition] !== "";
    return tools && isBuiltinTool(condition) ? tools.includes(condition) : "unknown";
  };
  return render(resolveGuards(template(name, overrides), holds, name), vars);
}

export function isBuiltinTool(name: string): boolean {
  return (BUILTIN_TOOLS as readonly string[]).includes(name);
}

/** Reads the folder's Markdown files: `notes/date.md` replaces the template `notes/date`. */
export async function loadTemplateOverrides(
  files: Pick<NodeWorkspaceFs, "list" | "read">,
  root: string,
): Promise<TemplateOverrides> {
  const overrides = new Map<string, string>();
  const walk = async (folder: string) => {
    for (const entry of await files.list(folder)) {
      const path = join(folder, entry.name);
      if (entry.kind === "dir") {
        await walk(path);
      } else if (path.endsWith(".md")) {
        const text = await files.read(path);
        const name = relative(root, path).slice(0, -".md".length).replaceAll("\\", "/");
        if (text?.trim()) overrides.set(name, text);
      }
    }
  };
  await walk(root);
  return overrides;
}
