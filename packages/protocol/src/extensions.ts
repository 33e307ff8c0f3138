import { z } from "zod";

export const SkillSummary = z.object({
  name: z.string(),
  description: z.string(),
  scope: z.enum(["project", "global", "plugin"]),
  /** Only people can start it. */
  manualOnly: z.boolean(),
  /** What was wrong with it when it was read. */
  warnings: z.array(z.string()),
  /** Where a skill that the app installed was taken from. */
  installed: z.object({ source: z.string(), sha: z.string(), installedAt: z.string() }).nullable(),
  /** The person's computer on which the skill lives. */
  device: z.string().optional(),
});
export type SkillSummary = z.infer<typeof SkillSummary>;

export const PluginSummary = z.object({
  /** Name and marketplace. */
  id: z.string(),
  name: z.string(),
  description: z.string(),
  version: z.string(),
  /** Which program installed it. */
  source: z.enum(["claude-code", "velmora"]),
  enabled: z.boolean(),
  skills: z.array(z.string()),
  commands: z.array(z.string()),
  agents: z.array(z.string()),
  /** The person's computer on which the plugin was found. */
  device: z.string().optional(),
});
export type PluginSummary = z.infer<typeof PluginSummary>;
