import { escapeTags } from "@velmora/protocol/tags";
import { cutText } from "../cut-text.ts";

const OPENING = "<available_skills>";
const MAX_DESCRIPTION_CHARS = 250;

export interface ListedSkill {
  readonly name: string;
  readonly description: string;
  /** Only the person may load it. */
  readonly disableModelInvocation: boolean;
}

/**
 * The system prompt's list of the skills that the model may load, or an empty text when there are
 * none. The skills' lines take at most `budget` characters.
 */
export function renderSkillList(
  skills: readonly ListedSkill[],
  budget: number,
  namesOnly = false,
): string {
  const offered = skills.filter((skill) => !skill.disableModelInvocation);
  if (offered.length === 0) return "";

  const lines: string[] = [];
  let used = 0;
  for (const { name, description } of offered) {
    const line = escapeTags(namesOnly ? `- ${name}` : `- ${name}: ${shortened(description)}`);
    if (used + line.length > budget) break;
    lines.push(line);
    used += line.length + 1;
  }
  const left = offered.length - lines.length;
  return [
    OPENING,
    "Skills hold instructions for specific tasks. When a request matches one, load it with the Skill tool before you start, then follow it.",
    ...(namesOnly
      ? ["Only the names are listed, to save room; loading a skill shows what it covers."]
      : []),
    ...lines,
    ...(left > 0 ? [`(${left} more not listed; the Skill tool can load any skill by name.)`] : []),
    "</available_skills>",
  ].join("\n");
}

/** Whether a block of a system prompt is that list. */
export const isSkillList = (text: string): boolean => text.startsWith(OPENING);

function shortened(description: string): string {
  if (description.length <= MAX_DESCRIPTION_CHARS) return description;
  return `${cutText(description, MAX_DESCRIPTION_CHARS - 3)}...`;
}
