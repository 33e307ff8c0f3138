import { escapeAttr } from "@velmora/protocol/escape-attr";
import { escapeTags } from "@velmora/protocol/tags";
import type { SystemBlock } from "../providers/model-adapter.ts";
import { envBlock } from "./env-block.ts";
import { fillTemplate } from "./fill-template.ts";
import { instructionsElement, renderInstructions } from "./instruction-files.ts";
import { personalityText, RESPONSE_STYLES } from "./personality.ts";
import { isOffered, type ProjectContext, type PromptContext } from "./prompt-context.ts";
import { stablePrefix } from "./stable-prefix.ts";

/**
 * A session's system prompt. Equal contexts give equal bytes, and nothing that changes from turn to
 * turn is in it: providers cache it up to each of the two marked blocks.
 */
export function buildSystemPrompt(context: PromptContext): SystemBlock[] {
  return [...cachedToEnd(stablePrefix(context)), ...cachedToEnd(sessionTexts(context))];
}

function cachedToEnd(texts: readonly string[]): SystemBlock[] {
  return texts.map((text, index) =>
    index === texts.length - 1 ? { text, cache: true } : { text },
  );
}

function sessionTexts(context: PromptContext): string[] {
  const { safeguards, mode, model, date, timeZone, workspace, subagentFacts } = context;
  const texts = [
    safeguards?.text ?? "",
    envBlock({ mode, model, date, timeZone, workspace, subagent: subagentFacts }),
    instructionsText(context),
    isOffered(context, "Skill") ? context.skills : "",
  ];
  if (!context.subagent) {
    texts.push(
      personalText(context),
      context.memory ?? "",
      context.project ? projectText(context.project) : "",
    );
  }
  return texts.filter((text) => text !== "");
}

function instructionsText(context: PromptContext): string {
  const { organization, modelPrompt = "", instructions = [] } = context;
  const texts: string[] = [];
  if (organization.trim()) {
    texts.push(instructionsElement("admin settings", "system", organization));
  }
  if (modelPrompt.trim()) texts.push(instructionsElement("model settings", "system", modelPrompt));
  if (instructions.length > 0) texts.push(renderInstructions(instructions));
  if (texts.length === 0) return "";
  return [fillTemplate("strings/instructions-header", context), ...texts].join("\n\n");
}

function personalText({ profileName, personalization }: PromptContext): string {
  const name = escapeTags(profileName.trim());
  const instructions = escapeTags(personalization.instructions.trim());
  const lines = [
    name && `The person's name is ${name}.`,
    personalityText(personalization.personality),
    RESPONSE_STYLES[personalization.responseStyle],
    instructions && `<user_instructions>\n${instructions}\n</user_instructions>`,
  ];
  return lines.filter((line) => line !== "").join("\n");
}

function projectText({ name, instructions, files }: ProjectContext): string {
  const own = escapeTags(instructions.trim());
  return [
    `<project name="${escapeAttr(name)}">`,
    ...(own ? [`<instructions>\n${own}\n</instructions>`] : []),
    ...files.map(
      (file) => `<document name="${escapeAttr(file.name)}">\n${escapeTags(file.text)}\n</document>`,
    ),
    "</project>",
  ].join("\n");
}
