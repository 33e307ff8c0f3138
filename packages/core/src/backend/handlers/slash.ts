/*
 * Builds one list of the skills and commands that the caller can start in a workspace, skills
 * first, each cut down to its name, description, kind and hint.
 */
import type { Extensions } from "../../extensions/find-extensions.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

/** What people can start with a slash. */
export const slashHandlers: HandlerFamily = ({ extensionsFor }) => ({
  "slash.list": async ({ workspaceId = null }, context) => {
    const { skills, commands } = await extensionsFor(me(context).id, workspaceId);
    const invocable = skills.filter(({ userInvocable }) => userInvocable);
    // Looks at all skills, not just the invocable ones: a command named like a skill that people
    // can't invoke is left out too.
    const isSkill = (name: string) => skills.some((skill) => skill.name === name);
    return [
      ...invocable.map((skill) => entryOf(skill, "skill")),
      ...commands
        .filter(({ name }) => !isSkill(name))
        .map((command) => entryOf(command, "command")),
    ];
  },
});

function entryOf<Kind extends string>(
  { name, description, argumentHint }: Extensions["skills" | "commands"][number],
  kind: Kind,
) {
  return { name, description, kind, ...(argumentHint !== undefined && { argumentHint }) };
}
