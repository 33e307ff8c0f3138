/*
 * Finds the slash commands of the given sources: Markdown files directly in a root, or one folder
 * deeper. `readCommands` turns each entry into the files to read, `readCommand` makes at most one
 * command of each, and of several with the same full name the first stays, so the order of the
 * sources decides.
 */
import { cutText } from "../cut-text.ts";
import { firstOfEachName } from "../first-of-each-name.ts";
import { str } from "../loose-values.ts";
import {
  type ExtensionSource,
  type FoundIn,
  fullName,
  readEntries,
  visibleNames,
} from "./extension-source.ts";
import { frontmatter, skillBody } from "./front-matter.ts";

const COMMAND_NAME = /^[A-Za-z0-9_-]{1,64}$/;
const MAX_DESCRIPTION_CHARS = 120;

/** A text that people send by typing a slash and its name. */
export interface CommandDefinition extends FoundIn {
  readonly name: string;
  readonly description: string;
  readonly argumentHint?: string | undefined;
  readonly path: string;
  /** The folder of the plugin that brings it. */
  readonly pluginRoot?: string | undefined;
}

export async function discoverCommands(
  sources: readonly ExtensionSource[],
): Promise<CommandDefinition[]> {
  return firstOfEachName((await readEntries(sources, readCommands)).flat());
}

/** The command of a file, or those of the files in a folder. */
async function readCommands(
  source: ExtensionSource,
  root: string,
  entry: string,
): Promise<CommandDefinition[]> {
  const path = root + source.fs.sep + entry;
  if (entry.endsWith(".md")) return readCommand(source, path, entry);
  const found: CommandDefinition[] = [];
  // Calls `readCommand`, not itself, so a folder further down isn't entered.
  for (const name of await visibleNames(source.fs, path)) {
    found.push(...(await readCommand(source, path + source.fs.sep + name, name)));
  }
  return found;
}

async function readCommand(
  source: ExtensionSource,
  path: string,
  fileName: string,
): Promise<CommandDefinition[]> {
  const { fs, location, scope, plugin } = source;
  // The folder isn't part of the name: `git/commit.md` is `commit`.
  const ownName = fileName.replace(/\.md$/, "");
  // A name that stayed the same had no `.md` ending.
  if (ownName === fileName || !COMMAND_NAME.test(ownName)) return [];
  const text = await fs.read(path);
  if (text === null) return [];
  const { values } = await frontmatter(text);
  // A blank description counts as none, so the first line of the body stands in.
  const command = {
    name: fullName(source, ownName),
    description: shortened(str(values.description)?.trim() || firstLine(skillBody(text))),
    argumentHint: str(values["argument-hint"]),
    path,
    location,
    scope,
    pluginRoot: plugin?.root,
  };
  return [command];
}

/** The beginning of a text, without the marks of a heading. */
function firstLine(body: string): string {
  const [line = ""] = body.split(/\r?\n/, 1);
  return line.replace(/^#+\s*/, "").trim();
}

function shortened(description: string): string {
  if (description.length <= MAX_DESCRIPTION_CHARS) return description;
  // The dots count towards the limit: 121 plain letters become 117 and three dots, while 120 stay
  // whole.
  return `${cutText(description, MAX_DESCRIPTION_CHARS - 3)}...`;
}
