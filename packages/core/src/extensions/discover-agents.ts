import { firstOfEachName } from "../first-of-each-name.ts";
import { num, str, strings } from "../loose-values.ts";
import { NAME } from "./discover-skills.ts";
import { type ExtensionSource, type FoundIn, fullName, readEntries } from "./extension-source.ts";
import { frontmatter, oneLine } from "./front-matter.ts";

/** The kind of sub-agent that is always there. */
const GENERAL_PURPOSE = "general-purpose";

/** What the file of a kind of sub-agent says of it. */
export interface AgentFacts {
  readonly name: string;
  readonly description: string;
  /** Null for all of them. */
  readonly tools: readonly string[] | null;
  readonly disallowedTools: readonly string[];
  /** A model, or an alias of the settings; null for the parent's. */
  readonly model: string | null;
  readonly maxTurns: number | null;
}

export interface AgentDefinition extends AgentFacts, FoundIn {
  readonly path: string;
}

export async function discoverAgents(
  sources: readonly ExtensionSource[],
): Promise<AgentDefinition[]> {
  const found = await readEntries(sources, readAgent);
  const agents = found.flatMap((agent) => agent ?? []);
  return firstOfEachName(agents.filter(({ name }) => name !== GENERAL_PURPOSE));
}

/** Null for a text without a description, or without any name that will do. */
export async function parseAgent(text: string, fileName: string): Promise<AgentFacts | null> {
  const { values } = await frontmatter(text);
  const name = [str(values.name)?.trim() ?? "", fileName].find((name) => NAME.test(name));
  const description = oneLine(values.description);
  if (name === undefined || !description) return null;
  const tools = toolNames(values.tools);
  const model = str(values.model)?.trim();
  const maxTurns = Math.floor(num(values.maxTurns) ?? 0);
  return {
    name,
    description,
    tools: tools.length === 0 || tools.includes("*") ? null : tools,
    disallowedTools: toolNames(values.disallowedTools),
    model: model && model !== "inherit" ? model : null,
    maxTurns: maxTurns > 0 ? maxTurns : null,
  };
}

async function readAgent(
  source: ExtensionSource,
  root: string,
  entry: string,
): Promise<AgentDefinition | null> {
  const { fs, location, scope } = source;
  if (!entry.endsWith(".md")) return null;
  const path = root + fs.sep + entry;
  const text = await fs.read(path);
  const facts = text === null ? null : await parseAgent(text, entry.replace(/\.md$/, ""));
  return facts && { ...facts, name: fullName(source, facts.name), path, location, scope };
}

function toolNames(value: unknown): string[] {
  const names = typeof value === "string" ? value.split(",") : strings(value);
  return names.map((name) => name.trim()).filter((name) => name !== "");
}
