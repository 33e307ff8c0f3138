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
}

export async function frontmatter(text: string): Promise<FrontMatter> {
  const found = FRONTMATTER.exec(text);
  if (!found) return { values: {}, warnings: ["No frontmatter."] };
  const block = splitBooleans(found[1] ?? "");
  // Loaded only now: no start of the backend has to wait for it.
  const { parse } = await import("yaml");
  const read = (): unknown => parse(block, { logLevel: "error" });
  try {
    const values = block.length > SHORT_CHARS ? runBriefly(read, MOST_MS) : read();
    if (isRecord(values)) return { values, warnings: [] };
  } catch {
    // Read below, as far as that goes.
  }
  const warning = "The frontmatter isn’t valid YAML; only its name and description were read.";
  return { values: nameAndDescription(block), warnings: [warning] };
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

/** Reads what is needed most from a block that isn't YAML. */
function nameAndDescription(block: string): Record<string, string> {
  const values: Record<string, string> = {};
  const lines = block.split(/\r?\n/);
  for (const [place, line] of lines.entries()) {
    const [, key, given = ""] = /^(name|description):(.*)$/.exec(line) ?? [];
    if (key === undefined) continue;
    const rest = given.trim();
    const value = /^(?:[>|]-?)?$/.test(rest) ? indentedText(lines, place + 1) : rest;
    values[key] = value.replace(/^(["'])(.*)\1$/, "$2");
  }
  return values;
}

function indentedText(lines: readonly string[], from: number): string {
  let end = from;
  while (/^\s+\S/.test(lines[end] ?? "")) end += 1;
  const indented = lines.slice(from, end);
  return indented.map((line) => line.trim()).join(" ");
}
