/*
 * Turns loosely written entries from several JSON files into checked configurations, each with a
 * free name and the places of its likely credentials. `serverMaps` reads the files in a fixed
 * order, and `importClaudeCode` checks, names and marks what they hold. A mark is a path such as
 * `["env", "GITHUB_TOKEN"]`; the value itself stays in the configuration. Files and entries that
 * make no sense drop out without an error.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { type McpImportEntry, McpServerConfig } from "@velmora/protocol/mcp";
import { isRecord, parseJson, rec } from "../loose-values.ts";
import { looksLikeCredential } from "./credential-like.ts";

const MAX_NAME_CHARS = 60;

/**
 * `servers` is whatever the file held there, and is checked entry by entry later.
 */
interface ServerMap {
  readonly source: string;
  readonly servers: unknown;
}

/**
 * The connectors that people set up in Claude Code, for the whole computer or in one of the folders.
 * Nothing is written: whoever saves one puts its marked values into the secret store.
 */
export async function importClaudeCode(
  home: string,
  folders: readonly string[],
): Promise<McpImportEntry[]> {
  const entries: McpImportEntry[] = [];
  // Shared by all sources, so that a name is unique in the whole result.
  const taken = new Set<string>();
  for (const { source, servers } of await serverMaps(home, folders)) {
    for (const [key, entry] of Object.entries(rec(servers))) {
      const config = configOf(entry);
      // Skipped before `freeName` runs, so a refused entry uses up no name.
      if (!config || key === "") continue;
      entries.push({ name: freeName(key, taken), config, secrets: credentials(config), source });
    }
  }
  return entries;
}

/**
 * The order counts: of two equal names, the one read first stays without a number.
 */
async function serverMaps(home: string, folders: readonly string[]): Promise<ServerMap[]> {
  const own = await readJson(join(home, ".claude.json"));
  const maps = [{ source: "~/.claude.json", servers: own.mcpServers }];
  for (const [path, project] of Object.entries(rec(own.projects))) {
    maps.push({ source: `~/.claude.json (${path})`, servers: rec(project).mcpServers });
  }
  for (const folder of folders) {
    const source = join(folder, ".mcp.json");
    maps.push({ source, servers: (await readJson(source)).mcpServers });
  }
  return maps;
}

/** A file that can't be read is like one that says nothing. */
const readJson = async (path: string) =>
  rec(parseJson(await readFile(path, "utf8").catch(() => "")));

function configOf(entry: unknown): McpServerConfig | undefined {
  if (!isRecord(entry)) return undefined;
  // An entry without a type is a web server if it has an address, else a program.
  const type = entry.type ?? (entry.url ? "http" : "stdio");
  return McpServerConfig.safeParse({ ...entry, type }).data;
}

/** Where the values look like credentials. */
function credentials({ env, headers, url, args }: McpServerConfig): string[][] {
  const inside = (place: string, values: Readonly<Record<string, string>>) =>
    Object.entries(values)
      .filter(([name, value]) => looksLikeCredential(name, value))
      .map(([name]) => [place, name]);
  // The first argument has none before it, and is judged with an empty name.
  const inArguments = args.flatMap((arg, index) =>
    isCredentialArgument(arg, args[index - 1] ?? "") ? [["args", String(index)]] : [],
  );
  return [
    ...inside("env", env),
    ...inside("headers", headers),
    ...(isCredentialUrl(url ?? "") ? [["url"]] : []),
    ...inArguments,
  ];
}

/**
 * Text that is no address has no parameters, so the answer is false.
 */
const isCredentialUrl = (url: string) =>
  [...(URL.parse(url)?.searchParams ?? [])].some(([name, value]) =>
    looksLikeCredential(name, value),
  );

/** As in `--api-key=…`, `--api-key …`, `Authorization: …`, or as the service wrote it. */
function isCredentialArgument(arg: string, before: string): boolean {
  if (isCredentialUrl(arg)) return true;
  const [, name, value] = /^(-[^=]+|[\w-]+(?=:\s))(?:=|:\s+)(.+)$/s.exec(arg) ?? [];
  if (name && value) return looksLikeCredential(name, value);
  // The argument before gives the name if it is an option still waiting for its value; `--token=x`
  // already has one.
  const isValue = before.startsWith("-") && !before.includes("=") && !arg.startsWith("-");
  return looksLikeCredential(isValue ? before : "", arg);
}

/**
 * `my server` becomes `my-server`, and a later `my.server` becomes `my-server-2`. The number
 * follows the cut, so a name can grow past the limit.
 */
function freeName(key: string, taken: Set<string>): string {
  const wanted = key.replace(/[^A-Za-z0-9_-]/g, "-").slice(0, MAX_NAME_CHARS);
  let name = wanted;
  for (let count = 2; taken.has(name); count += 1) name = `${wanted}-${count}`;
  taken.add(name);
  return name;
}
