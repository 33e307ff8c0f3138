import type { SessionRepo } from "../../sessions/session-repo.ts";
import { requireSession } from "../chat/require-session.ts";
import type { ChatServiceDeps } from "../ports.ts";

/** How many skills the model is told of when it names one that isn't there. */
const NAMED = 40;

export interface LoadSkillDeps extends Pick<ChatServiceDeps, "extensions"> {
  readonly repo: Pick<SessionRepo, "getRow">;
}

/** The skill's instructions, also of one that the model's list leaves out. Fails with a sentence. */
export async function loadSkill(
  { repo, extensions }: LoadSkillDeps,
  sessionId: string,
  name: string,
  args: string,
): Promise<string> {
  const { skills } = await extensions(await requireSession(repo, sessionId));
  const skill = skills.find((known) => known.name === name);
  if (!skill) {
    const names = skills.slice(0, NAMED).map((known) => known.name);
    const available = names.length > 0 ? ` Available: ${names.join(", ")}.` : "";
    throw new Error(`There is no skill named "${name}".${available}`);
  }
  const text = await skill.instructions(args, sessionId);
  if (text === null) throw new Error(`The skill "${name}" can't be read anymore.`);
  return text;
}
