/*
 * Wraps an injected loader as a read-only tool that gives the model a skill's instructions. The
 * model names the skill, the tool adds the session id of the call, and the text that the loader
 * returns becomes the whole answer. A rejected load isn't caught here, so the rejection passes on
 * out of `run`.
 */
import { z } from "zod";
import { type AgentTool, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

/** The skill's text, ready for the model; fails with a sentence. */
export type LoadSkill = (sessionId: string, name: string, args: string) => Promise<string>;

/**
 * The schema bounds lengths only: whether a skill of that name exists is for the loader to find
 * out. An empty name is refused, while left-out `args` are accepted and reach the loader as an
 * empty string.
 */
const Input = z.object({
  skill: z
    .string()
    .min(1)
    .max(130)
    .describe('The skill name exactly as listed, e.g. "pdf" or "plugin:skill".'),
  args: z.string().max(10_000).optional().describe("Arguments for the skill, if it takes any."),
});

export const createSkillTool = (load: LoadSkill): AgentTool =>
  defineTool({
    name: "Skill",
    description: ({ tier }) =>
      tier === "compact"
        ? descriptionLines(
            "Loads the instructions of a skill from `<available_skills>`.",
            "- When a skill matches the task, load it before you start, then follow it.",
            "- Use the exact skill name.",
          )
        : descriptionLines(
            "Loads the instructions of an installed skill.",
            "- When a skill in `<available_skills>` fits the request, load it before you start, and follow it in place of your usual approach.",
            "- Use the exact name from the list (`plugin:skill` for a plugin's skills). `args` passes arguments.",
            "- When the skill's text is already in this turn (inside `<skill>`), follow it without loading it again.",
            "- Paths that a skill mentions are relative to its base directory.",
          ),
    input: Input,
    readOnly: true,
    // Compaction carries the text over, so nothing else may stand beside it.
    run: async ({ skill, args = "" }, { sessionId }) =>
      textOutput(await load(sessionId, skill, args)),
  });
