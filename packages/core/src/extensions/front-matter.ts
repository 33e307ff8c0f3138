import { isRecord } from "../loose-values.ts";
import { runBriefly } from "../run-briefly.ts";

/** A Markdown file's block of YAML. It ends at the first line that is nothing but three hyphens. */
const FRONTMATTER = /^---\r?\n(?:([\s\S]*?)\r?\n)??---(?:\r?\n|$)/;

/** The time that YAML takes can grow with the square of its length. */
const SHORT_CHARS = 4096;
const MOST_MS = 250;

export interface FrontMatter {
  readonly values: Readonly<Record<string, unknown>>;
  /** What is wrong with it, in sentences for the file's author. */
  readonly warnings: readonly string[];
  /** The keys whose values nobody can tell. */
  readonly unread: ReadonlySet<string>;
}

const NONE: ReadonlySet<string> = new Set();

export async function frontmatter(text: string): Promise<FrontMatter> {
  const found = FRONTMATTER.exec(text);
  if (!found) return { values: {}, warnings: ["No frontmatter."], unread: NONE };
  const block = splitBooleans(found[1] ?? "");
  // Loaded only now: no start of the backend has to wait for it.
  const { parse } = await import("yaml");
  const read = (): unknown => parse(block, { logLevel: "error" });
  try {
    const values = block.length > SHORT_CHARS ? runBriefly(read, MOST_MS) : read();
    if (isRecord(values)) return { values, warnings: [], unread: NONE };
  } catch {
    // Read below, as far as that goes.
  }
  const warning = "The frontmatter isn’t valid YAML; only its simple lines were read.";
  return { ...simpleLines(block), warnings: [warning] };
}

/** What the file says below its front matter. */
export function skillBody(text: string): string {
  return text.replace(FRONTMATTER, "").trim();
}

/** Text on one line, or an empty one for anything else. */
export function oneLine(value: unknown): string {
  return typeof value === "string" ? value.trim().replace(/\s+/g, " ") : "";
}

/** Some authors' tools lose the line break between a boolean and the next key. */
function splitBooleans(block: string): string {
  return block.replace(/^([\w-]+:[ \t]*(?:true|false))(?=[a-z][\w-]*:)/gm, "$1\n");
}

/** Reads the lines of a block that isn't YAML which say something simple, such as `tools: Read`. */
function simpleLines(block: string): Pick<FrontMatter, "values" | "unread"> {
  const values: Record<string, unknown> = {};
  const unread = new Set<string>();
  const lines = block.split(/\r?\n/);
  for (const [place, line] of lines.entries()) {
    const [, indent, key = "", given = ""] = /^(\s*)["']?([\w-]+)["']?\s*:(.*)$/.exec(line) ?? [];
    if (indent === undefined) continue;
    const isProse = key === "name" || key === "description";
    const value = indent === "" ? simpleValue(given.trim(), lines, place + 1, isProse) : undefined;
    if (value !== undefined) values[key] = value;
    else if (!isProse) unread.add(key);
  }
  return { values, unread };
}

/** Undefined for what isn't simple. */
function simpleValue(
  given: string,
  lines: readonly string[],
  next: number,
  isProse: boolean,
): unknown {
  if (/^(?:[>|]-?)?$/.test(given)) {
    return isProse || given !== "" ? indentedText(lines, next) : listedItems(lines, next);
  }
  if (isProse) return unquoted(given);
  const value = given.replace(/\s+#.*$/, "");
  if (value === "true" || value === "false") return value === "true";
  if (/^\d+(?:\.\d+)?$/.test(value)) return Number(value);
  const [, list] = /^\[([^[\]{}]*)\]$/.exec(value) ?? [];
  if (list !== undefined) return list.split(",").map((item) => unquoted(item.trim()));
  return /^[[{&!|>]/.test(value) ? undefined : unquoted(value);
}

/** The items below a key that says nothing itself; undefined when something else stands there. */
function listedItems(lines: readonly string[], from: number): string[] | undefined {
  const items: string[] = [];
  for (const line of lines.slice(from)) {
    if (/^\S/.test(line) && !line.startsWith("- ")) break;
    const [, item] = /^\s*-\s+([^:[\]{}]+)$/.exec(line) ?? [];
    if (item !== undefined) items.push(unquoted(item.replace(/\s+#.*$/, "").trim()));
    else if (line.trim() !== "") return undefined;
  }
  return items;
}

const unquoted = (text: string) => text.replace(/^(["'])(.*)\1$/, "$2");

function indentedText(lines: readonly string[], from: number): string {
  let end = from;
  while (/^\s+\S/.test(lines[end] ?? "")) end += 1;
  const indented = lines.slice(from, end);
  return indented.map((line) => line.trim()).join(" ");
}
