import type { PromptTier } from "@velmora/protocol/models";
import type { Mode } from "@velmora/protocol/settings";
import { fillTemplate } from "./fill-template.ts";
import { isOffered, type PromptContext } from "./prompt-context.ts";
import { hasTemplate, type TemplateOverrides } from "./template.ts";

/**
 * The texts that begin a system prompt. They depend on the mode, the tier, the size, the tools'
 * names and the templates alone, so that providers can cache them across sessions.
 */
export function stablePrefix(context: PromptContext): string[] {
  const fragments = fragmentNames(context).map((name) => fillTemplate(name, context));
  const core = context.agentPrompt
    ? [context.agentPrompt]
    : coreNames(context).map((name) => fillTemplate(name, context));
  // Guards can leave nothing of an administrator's own template, and services refuse empty texts.
  return [...core, ...fragments].filter((text) => text !== "");
}

/** The name of the template that a session's prompt begins with, unless it is a sub-agent's. */
function coreTemplate(mode: Mode, tier: PromptTier, overrides: TemplateOverrides): string {
  const name = `${coreOf(mode)}.${tier}`;
  return hasTemplate(name, overrides) ? name : `${coreOf(mode)}.full`;
}

const coreOf = (mode: Mode) => (mode === "code" ? "code" : "chat");

function coreNames(context: PromptContext): string[] {
  const { mode, tier, subagent, overrides } = context;
  return subagent
    ? ["subagent", ...supplement("subagent", context)]
    : [coreTemplate(mode, tier, overrides), ...supplement(coreOf(mode), context)];
}

function fragmentNames(context: PromptContext): string[] {
  const { mode, tier, subagent } = context;
  const has = (...names: string[]) => names.some((name) => isOffered(context, name));
  const names: string[] = [];

  if (has("WebSearch")) {
    names.push(`fragments/search.${tier}`, ...supplement("fragments/search", context));
  } else if (mode !== "code" && !subagent) {
    names.push("fragments/no-search");
  }
  if (subagent) return names;

  if (mode === "chat" && has("TodoWrite") && has("Write")) {
    names.push(`fragments/tasks.${tier}`, ...supplement("fragments/tasks", context));
  }
  if (mode !== "code" && has("artifact")) names.push(`fragments/artifacts.${tier}`);
  if (has("GenerateImage")) names.push(`fragments/images.${tier}`);
  if (has("GenerateVideo")) names.push(`fragments/videos.${tier}`);
  if (has("GenerateAudio")) names.push(`fragments/audio.${tier}`);
  if (has("MemorySearch", "MemoryUpdate", "ChatSearch")) names.push("fragments/memory");
  return names;
}

/** What the largest prompt size adds to a template, where there is such a text. */
function supplement(family: string, { tier, size, overrides }: PromptContext): string[] {
  const name = `${family}.max`;
  return tier === "full" && size === "max" && hasTemplate(name, overrides) ? [name] : [];
}
