import { cutText } from "../cut-text.ts";
import { firstOfEachName } from "../first-of-each-name.ts";
import { str } from "../loose-values.ts";
import { type ExtensionSource, type FoundIn, fullName, readEntries } from "./extension-source.ts";
import { frontmatter, oneLine, skillBody } from "./front-matter.ts";

/** What skills and agents may be called. */
export const NAME = /^[a-z0-9]+(?:-[a-z0-9]+)*$/;

const MAX_DESCRIPTION_CHARS = 1_024;

/** What a skill's own file says of it. */
export interface SkillFacts {
  readonly name: string;
  readonly description: string;
  /** Only people can start it. */
  readonly disableModelInvocation: boolean;
  /** People can start it with a slash. */
  readonly userInvocable: boolean;
  readonly argumentHint?: string | undefined;
  /** What is wrong with its front matter. */
  readonly warnings: readonly string[];
}

export interface SkillDefinition extends SkillFacts, FoundIn {
  readonly dir: string;
  readonly path: string;
  /** The folder of the plugin that brings it. */
  readonly pluginRoot?: string | undefined;
}

export async function discoverSkills(
  sources: readonly ExtensionSource[],
  warn: (message: string) => void = () => {},
): Promise<SkillDefinition[]> {
  const inFolders = await readEntries(sources, (source, root, entry) =>
    readSkill(source, root + source.fs.sep + entry, entry, warn),
  );
  const candidates = [...inFolders, ...(await pluginsThemselves(sources, warn))];
  const seen = new Set<string>();
  const skills = candidates.flatMap((candidate) => {
    // A folder that is reached through a link as well counts once, at its first place.
    if (!candidate || seen.has(candidate.realDir)) return [];
    seen.add(candidate.realDir);
    return candidate.skill ?? [];
  });
  return firstOfEachName(skills);
}

/** A plugin, or the folder that it names for its skills, may itself be one. */
async function pluginsThemselves(
  sources: readonly ExtensionSource[],
  warn: (message: string) => void,
): Promise<Candidate[]> {
  const reads = sources.flatMap((source) => {
    const { plugin, roots } = source;
    const dirs = plugin ? new Set([...roots, plugin.root]) : [];
    return [...dirs].map((dir) => readSkill(source, dir, plugin?.name ?? "", warn));
  });
  return Promise.all(reads);
}

/** Null for a text that says nothing of what it is for. */
export async function parseSkill(text: string, folder: string): Promise<SkillFacts | null> {
  const { values, warnings } = await frontmatter(text);
  const told = oneLine(values.description) || firstParagraph(skillBody(text));
  const description = cutText(told, MAX_DESCRIPTION_CHARS);
  if (!description) return null;
  const given = str(values.name)?.trim() || folder;
  const isValid = NAME.test(given);
  return {
    name: isValid ? given : folder,
    description,
    disableModelInvocation: values["disable-model-invocation"] === true,
    userInvocable: values["user-invocable"] !== false,
    argumentHint: str(values["argument-hint"]),
    warnings: [...warnings, ...nameWarnings(given, folder, isValid)],
  };
}

/** Without the headings above it. */
function firstParagraph(body: string): string {
  const paragraphs = body.replace(/^#.*$/gm, "").split(/\r?\n[ \t]*\r?\n/);
  return oneLine(paragraphs.find((paragraph) => paragraph.trim() !== ""));
}

type Candidate = { readonly realDir: string; readonly skill: SkillDefinition | null } | null;

function nameWarnings(name: string, folder: string, isValid: boolean): string[] {
  const invalid = `“${name}” isn't a valid skill name (lowercase letters, digits and hyphens); using the folder name.`;
  if (!isValid) return [invalid];
  return name === folder ? [] : [`The name “${name}” differs from its folder “${folder}”.`];
}

async function readSkill(
  source: ExtensionSource,
  dir: string,
  folder: string,
  warn: (message: string) => void,
): Promise<Candidate> {
  const { fs, location, scope, plugin } = source;
  const path = `${dir}${fs.sep}SKILL.md`;
  const text = await fs.read(path, (reason) =>
    warn(`The skill in ${path} is left out: ${reason}.`),
  );
  if (text === null) return null;
  const realDir = await fs.realpath(dir).catch(() => dir);
  const facts = await parseSkill(text, folder);
  if (!facts) return { realDir, skill: null };
  const name = fullName(source, facts.name);
  const skill = { ...facts, name, dir, path, location, scope, pluginRoot: plugin?.root };
  return { realDir, skill };
}
