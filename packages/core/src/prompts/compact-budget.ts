import type { SystemBlock, ToolDefinition } from "../providers/model-adapter.ts";
import { isConnectorTool } from "../tools/connector-tool.ts";
import type { InstructionFile } from "./instruction-files.ts";
import { isOffered, type PromptContext } from "./prompt-context.ts";
import { buildSystemPrompt } from "./system-prompt.ts";

/** The room for the system prompt and the tools of models with short contexts. */
export const COMPACT_BUDGET_CHARS = 16_000;

export type TrimStep = "skills" | "connectors" | "instructions";

export interface FittedPrompt {
  readonly blocks: SystemBlock[];
  /** The connectors' tools as they are to be sent. */
  readonly mcpTools: ToolDefinition[];
  /** What was shortened, in order. */
  readonly trimmed: TrimStep[];
}

/**
 * The system prompt with its tools, shortened step by step until both fit the budget. It can stay
 * above it: what is left then is needed.
 */
export function fitCompactBudget(
  context: PromptContext,
  tools: readonly ToolDefinition[],
  skillNames: string,
): FittedPrompt {
  let best = candidate(context, tools);
  const steps: readonly [TrimStep, () => Candidate][] = [
    ["skills", () => candidate({ ...best.context, skills: skillNames }, best.tools)],
    ["connectors", () => candidate(best.context, best.tools.map(withoutDescription))],
    ["instructions", () => candidate(withShorterFiles(best), best.tools)],
  ];
  const trimmed: TrimStep[] = [];
  for (const [name, shorten] of steps) {
    if (best.size <= COMPACT_BUDGET_CHARS) break;
    const shorter = shorten();
    if (shorter.size >= best.size) continue;
    best = shorter;
    trimmed.push(name);
  }
  return { blocks: best.blocks, mcpTools: best.tools.filter(isConnectorTool), trimmed };
}

/**
 * Takes about `excess` characters off the longer files, each by the same share and at the end of a
 * line. The administrator's files stay whole.
 */
export function cutInstructions(
  files: readonly InstructionFile[],
  excess: number,
  canRead: boolean,
): InstructionFile[] {
  const noteFor = ({ path }: InstructionFile) =>
    canRead
      ? `[Shortened to save room. Read \`${path}\` for the rest.]`
      : `[Shortened to save room. The rest is in \`${path}\`.]`;
  const isLong = (file: InstructionFile) =>
    file.kind !== "system" && file.content.length > 2 * noteFor(file).length + 2;

  const long = files.filter(isLong);
  const total = sum(long.map((file) => file.content.length));
  const notes = sum(long.map((file) => noteFor(file).length + 1));
  const kept = Math.max(0, total - excess - notes);
  return files.map((file) => {
    if (!isLong(file)) return file;
    const { content } = file;
    const end = content.lastIndexOf("\n", Math.floor((content.length * kept) / total));
    return { ...file, content: `${content.slice(0, Math.max(0, end))}\n${noteFor(file)}`.trim() };
  });
}

interface Candidate {
  readonly context: PromptContext;
  readonly tools: readonly ToolDefinition[];
  readonly blocks: SystemBlock[];
  readonly size: number;
}

function candidate(context: PromptContext, tools: readonly ToolDefinition[]): Candidate {
  const blocks = buildSystemPrompt(context);
  const size =
    sum(blocks.map((block) => block.text.length)) +
    sum(tools.map((tool) => JSON.stringify(tool).length));
  return { context, tools, blocks, size };
}

function withoutDescription(tool: ToolDefinition): ToolDefinition {
  if (!isConnectorTool(tool)) return tool;
  const connector = tool.name.split("__")[1];
  const description = `A ${connector} connector tool. Its description was left out to save room.`;
  return description.length < tool.description.length ? { ...tool, description } : tool;
}

function withShorterFiles({ context, size }: Candidate): PromptContext {
  const excess = size - COMPACT_BUDGET_CHARS;
  const canRead = isOffered(context, "Read");
  return { ...context, instructions: cutInstructions(context.instructions ?? [], excess, canRead) };
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);
