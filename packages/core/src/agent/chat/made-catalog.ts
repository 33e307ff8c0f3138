/*
 * Builds an extension catalog for tests from partial entries, filling in whatever the test leaves
 * out.
 */
import type { AgentEntry, CommandEntry, ExtensionCatalog, SkillEntry } from "../ports.ts";

/**
 * Only the name is required, because the default texts are made from it.
 */
interface Given {
  readonly skills?: readonly (Partial<SkillEntry> & Pick<SkillEntry, "name">)[];
  readonly commands?: readonly (Partial<CommandEntry> & Pick<CommandEntry, "name">)[];
  readonly agents?: readonly (Partial<AgentEntry> & Pick<AgentEntry, "name">)[];
}

/** For tests: what a person defined for agents. A skill's text names it and its arguments. */
export const madeCatalog = ({
  skills = [],
  commands = [],
  agents = [],
}: Given): ExtensionCatalog => ({
  skills: skills.map((skill) => ({
    description: "",
    userInvocable: true,
    disableModelInvocation: false,
    // A skill "a" called with "b" gives "skill a(b)". The entry is spread after the defaults, so a
    // test can replace this function too.
    instructions: async (args) => `skill ${skill.name}(${args})`,
    ...skill,
  })),
  commands: commands.map((command) => ({
    text: async (args) => `command ${command.name}(${args})`,
    ...command,
  })),
  agents: agents.map((agent) => ({
    description: "",
    tools: null,
    disallowedTools: [],
    model: null,
    maxTurns: null,
    prompt: async () => undefined,
    ...agent,
  })),
});
