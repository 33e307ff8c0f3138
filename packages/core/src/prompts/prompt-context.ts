import type { PromptSize, PromptTier } from "@velmora/protocol/models";
import type { UserPrefs } from "@velmora/protocol/prefs";
import type { Mode } from "@velmora/protocol/settings";
import type { DescribedTool } from "../tools/agent-tool.ts";
import type { SubagentFacts, WorkspaceFacts } from "./env-block.ts";
import type { InstructionFile } from "./instruction-files.ts";
import type { ModelFacts } from "./model-facts.ts";
import type { SafeguardsBlock } from "./safeguards.ts";
import type { TemplateOverrides } from "./template.ts";

/** All that a session's system prompt is made of. */
export interface PromptContext {
  readonly mode: Mode;
  readonly tier: PromptTier;
  /** Without one, `light` on the compact tier and `standard` on the full one. */
  readonly size?: PromptSize;
  readonly model: ModelFacts;
  /** The long form of `localDate`. */
  readonly date: string;
  readonly timeZone: string;
  /** The tools offered, in their fixed order. */
  readonly tools: readonly Pick<DescribedTool, "name" | "compactExample">[];
  /** The model calls tools by writing them as text. */
  readonly promptedTools: boolean;
  readonly hasEffortControl: boolean;
  readonly personalization: UserPrefs["personalization"];
  /** Empty when the person's own facts stay out of the session. */
  readonly profileName: string;
  readonly project: ProjectContext | null;
  readonly subagent: boolean;
  readonly subagentFacts?: SubagentFacts;
  /** A defined agent's own prompt, which takes the core template's place. */
  readonly agentPrompt?: string;
  /** The rendered list of skills, or an empty text. */
  readonly skills: string;
  readonly organization: string;
  /** What the administrator tells this model in particular. */
  readonly modelPrompt?: string;
  readonly workspace?: WorkspaceFacts;
  readonly instructions?: readonly InstructionFile[];
  readonly safeguards?: SafeguardsBlock;
  /** What the system remembers about the person. */
  readonly memory?: string;
  readonly overrides: TemplateOverrides;
}

export interface ProjectContext {
  readonly name: string;
  readonly instructions: string;
  readonly files: readonly { readonly name: string; readonly text: string }[];
}

export function isOffered(context: Pick<PromptContext, "tools">, toolName: string): boolean {
  return context.tools.some((tool) => tool.name === toolName);
}

export function promptSize({ size, tier }: Pick<PromptContext, "size" | "tier">): PromptSize {
  return size ?? (tier === "compact" ? "light" : "standard");
}
