import { z } from "zod";
import { PluginSummary, SkillSummary } from "../../extensions.ts";
import { LimitsStatus, PersonLimits } from "../../limits.ts";
import { Mode } from "../../settings.ts";
import { StatsSummary, UsageRow } from "../../usage.ts";
import { Empty, Ok, type Procedures } from "../contract-frame.ts";
import { coopProcedures } from "./coop.ts";

/** UTC minus local time in minutes, as the client's clock reports it. */
const TimezoneOffset = z.int().min(-840).max(840);
const SkillOrPluginName = z.string().min(1).max(64);
const PluginId = z.string().min(1).max(200);
/** A plugin marketplace: `owner/repo` or the address of its repository. */
const Marketplace = z.string().min(3).max(300);

/** Working with others in one session, the agent's skills and plugins, and the person's own data. */
export const sharingProcedures = {
  ...coopProcedures,

  "skills.list": {
    input: z.object({ workspaceId: z.string().optional() }),
    output: z.array(SkillSummary),
  },
  "skills.install": {
    input: z.object({
      /** `owner/repo`, optionally with `@ref` and `/path`, or the repository's address. */
      source: z.string().min(3).max(500),
      /** Overwrites skills of the same names that came from elsewhere. */
      replace: z.boolean().optional(),
    }),
    output: z.object({ installed: z.array(z.string()) }),
  },
  "skills.uninstall": { input: z.object({ name: SkillOrPluginName }), output: Ok },

  "usage.summary": {
    input: z.object({
      days: z.int().min(1).max(366),
      timezoneOffset: TimezoneOffset,
      everyone: z.boolean().optional(),
    }),
    output: z.array(UsageRow),
  },

  "limits.mine": { input: Empty, output: LimitsStatus },
  "limits.everyone": { input: Empty, output: z.array(PersonLimits) },

  "stats.summary": {
    input: z.object({
      mode: Mode,
      /** All time when null or absent. */
      days: z.literal([7, 30]).nullable().optional(),
      timezoneOffset: TimezoneOffset,
    }),
    output: StatsSummary,
  },

  /** Makes one archive of everything that the person has; the client fetches it as a blob. */
  "privacy.export": { input: Empty, output: z.object({ sha256: z.string(), name: z.string() }) },
  "privacy.deleteConversations": { input: Empty, output: z.object({ deleted: z.number() }) },

  "plugins.list": { input: Empty, output: z.array(PluginSummary) },
  "plugins.setEnabled": { input: z.object({ id: PluginId, enabled: z.boolean() }), output: Ok },
  "plugins.browse": {
    input: z.object({ repo: Marketplace }),
    output: z.object({
      name: z.string(),
      plugins: z.array(
        z.object({
          name: z.string(),
          description: z.string(),
          version: z.string(),
          /** Why the plugin can't be installed. */
          unsupported: z.string().optional(),
        }),
      ),
    }),
  },
  "plugins.install": {
    input: z.object({ repo: Marketplace, plugin: SkillOrPluginName }),
    output: z.object({ id: z.string() }),
  },
  "plugins.uninstall": { input: z.object({ id: PluginId }), output: Ok },
} satisfies Procedures;
