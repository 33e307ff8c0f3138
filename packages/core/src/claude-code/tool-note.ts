import type { ToolDefinition } from "../providers/model-adapter.ts";
import { toolPrefix } from "./tool-bridge.ts";

/** The program cuts longer descriptions where it lists the tools. */
const LISTED_CHARS = 2_000;

const TOOL_NOTE = `Your tools are provided by Velmora under names of the form ${toolPrefix}<Name>. Wherever your instructions or a tool's description name a tool (for example Read, Bash, TodoWrite), the tool with this prefix is meant.`;

/** The system text, with what the model has to know about tools that reach it through the program. */
export function withToolNote(system: string, tools: readonly ToolDefinition[]): string {
  if (tools.length === 0) return system;
  return [system, TOOL_NOTE, ...longDescriptions(tools)].filter(Boolean).join("\n\n");
}

function longDescriptions(tools: readonly ToolDefinition[]): string[] {
  const long = tools.filter(({ description }) => description.length > LISTED_CHARS);
  if (long.length === 0) return [];
  return [
    "# Tool descriptions in full",
    "These descriptions are cut short where the tools are listed; here they are whole.",
    ...long.flatMap(({ name, description }) => [`## ${toolPrefix}${name}`, description]),
  ];
}
