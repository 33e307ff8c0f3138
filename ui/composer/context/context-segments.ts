import type { ContextUsage } from "@velmora/protocol/domain";

export interface ContextSegment {
  readonly label: string;
  readonly tokens: number;
  /** The class that fills it with its colour. */
  readonly fill: string;
}

const CONTEXT_CATEGORIES = [
  { key: "messages", label: "Messages", fill: "bg-interactive" },
  { key: "mcpTools", label: "MCP tools", fill: "bg-accent" },
  { key: "systemTools", label: "System tools", fill: "bg-success" },
  { key: "skills", label: "Skills", fill: "bg-warning" },
  { key: "systemPrompt", label: "System prompt", fill: "bg-(--vm-text-muted)" },
] as const;

/** What the window is filled with, and what is left of it: together its whole length. */
export function contextSegments(context: ContextUsage): ContextSegment[] {
  const { used, limit, threshold, categories } = context;
  return [
    ...CONTEXT_CATEGORIES.map(({ key, ...rest }) => ({ ...rest, tokens: categories[key] })),
    {
      label: "Autocompact buffer",
      fill: "bg-(--vm-border-strong)",
      tokens: Math.max(0, Math.min(limit - threshold, limit - used)),
    },
    { label: "Free space", fill: "bg-fill-control", tokens: Math.max(0, threshold - used) },
  ];
}
