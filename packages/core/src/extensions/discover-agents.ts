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
  warn: (message: string) => void = () => {},
): Promise<AgentDefinition[]> {
  const found = await readEntries(sources, (...entry) => readAgent(...entry, warn));
  const agents = found.flatMap((agent) => agent ?? []);
  return firstOfEachName(agents.filter(({ name }) => name !== GENERAL_PURPOSE));
}

/** An agent's file says what it may not do in a way that can't be read. */
export class UnreadLimits extends Error {
  override readonly name = "UnreadLimits";
}

/**
 * Null for a text without a description, or without any name that will do. Fails with `UnreadLimits`:
 * without its limits, the agent could do what its author kept from it.
 */
export async function parseAgent(text: string, fileName: string): Promise<AgentFacts | null> {
  const { values, unread } = await frontmatter(text);
  const name = [str(values.name)?.trim() ?? "", fileName].find((name) => NAME.test(name));
  const description = oneLine(values.description);
  if (name === undefined || !description) return null;
  const bad = LIMITS.find(({ key, reads }) => unread.has(key) || !reads(values[key] ?? ""));
  if (bad) throw new UnreadLimits(`its “${bad.key}” can’t be read`);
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
  warn: (message: string) => void,
): Promise<AgentDefinition | null> {
  const { fs, location, scope } = source;
  if (!entry.endsWith(".md")) return null;
  const path = root + fs.sep + entry;
  const text = await fs.read(path);
  if (text === null) return null;
  const facts = await parseAgent(text, entry.replace(/\.md$/, "")).catch((error) => {
    if (!(error instanceof UnreadLimits)) throw error;
    warn(`The agent in ${path} is left out: ${error.message}.`);
    return null;
  });
  return facts && { ...facts, name: fullName(source, facts.name), path, location, scope };
}

/** What is no name in a list of allowed tools only allows less. */
const LIMITS: readonly { key: string; reads: (value: unknown) => boolean }[] = [
  {
    key: "tools",
    reads: (value) => isNames(value) || (Array.isArray(value) && strings(value).length > 0),
  },
  { key: "disallowedTools", reads: isNames },
  { key: "maxTurns", reads: (value) => value === "" || num(value) !== undefined },
];

function isNames(value: unknown): boolean {
  return (
    typeof value === "string" ||
    (Array.isArray(value) && value.every((name) => typeof name === "string"))
  );
}

function toolNames(value: unknown): string[] {
  const names = typeof value === "string" ? value.split(",") : strings(value);
  return names.map((name) => name.trim()).filter((name) => name !== "");
}
