import { createHash, randomUUID } from "node:crypto";
import { mkdir, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { ToolDefinition } from "../providers/model-adapter.ts";
import { MCP_SERVER } from "./tool-bridge.ts";
import { withToolNote } from "./tool-note.ts";

/** What the program is started with. */
export interface Launch {
  readonly program: string;
  readonly model: string;
  readonly system: string;
  readonly tools: readonly ToolDefinition[];
  /** Null where the model takes none. */
  readonly effort: string | null;
}

/** Equal for requests that the same process can answer. */
export function shapeOf({ model, system, tools, effort }: Launch): string {
  const described = tools.map(({ name, description, inputSchema }) => [
    name,
    description,
    inputSchema,
  ]);
  return fingerprint(JSON.stringify([model, system, described, effort]));
}

/** Speaks JSON lines, and has no tools or settings of its own. */
export const BARE_RUN = {
  streaming: ["-p", "--input-format", "stream-json", "--output-format", "stream-json", "--verbose"],
  isolated: ["--tools", "", "--strict-mcp-config", "--setting-sources", ""],
} as const;

export interface RunOptions {
  readonly promptFile: string;
  /** Where the tools are lent, if there are any. */
  readonly toolsUrl: string | undefined;
  /** Nobody will come back to the conversation. */
  readonly ephemeral: boolean;
  /** The program's own id of the conversation to go on with. */
  readonly resume: string | undefined;
}

export function runArguments({ model, effort }: Launch, options: RunOptions): string[] {
  const { promptFile, toolsUrl, ephemeral, resume } = options;
  const server = { type: "http", url: toolsUrl };
  const config = JSON.stringify({ mcpServers: { [MCP_SERVER]: server } });
  return [
    ...BARE_RUN.streaming,
    "--include-partial-messages",
    ...["--model", model],
    ...["--system-prompt-file", promptFile],
    ...BARE_RUN.isolated,
    "--disable-slash-commands",
    ...(effort ? ["--effort", effort] : []),
    ...(toolsUrl ? ["--mcp-config", config, "--allowedTools", `mcp__${MCP_SERVER}`] : []),
    ...(ephemeral ? ["--no-session-persistence"] : []),
    ...(resume && !ephemeral ? ["--resume", resume] : []),
  ];
}

/** Answers the file's path. */
export async function writePrompt(dir: string, { system, tools }: Launch): Promise<string> {
  const text = withToolNote(system, tools);
  const folder = join(dir, "velmora-prompts");
  await mkdir(folder, { recursive: true });
  const path = join(folder, `${fingerprint(text)}.md`);
  // Another run may be reading the same file right now.
  const fresh = `${path}.${randomUUID()}`;
  await writeFile(fresh, text || "You are a helpful assistant.");
  await rename(fresh, path);
  return path;
}

const fingerprint = (text: string) => createHash("sha256").update(text).digest("hex").slice(0, 16);
