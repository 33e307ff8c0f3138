import { PromptTier } from "@velmora/protocol/models";
import { z } from "zod";

/** Counts the changes to the prompt's layout. */
export const PROMPT_VERSION = 5;

/**
 * A session's system prompt as it was built, with what it depends on. It is stored and sent
 * unchanged until one of these facts differs. Hashes are hex SHA-256.
 */
export const SystemSnapshot = z.object({
  version: z.number(),
  tier: PromptTier,
  /** Only the largest size: the tier tells the other two apart. */
  size: z.literal("max").optional(),
  modelRef: z.string(),
  /** Empty without safeguards. */
  safeguardsHash: z.string(),
  /** Of the tools' definitions as they are sent, in order. */
  toolsetHash: z.string(),
  /** The day it was built, as `2026-12-21`. */
  date: z.string(),
  blocks: z.array(z.object({ text: z.string(), cache: z.boolean().optional() })),
  /** The names of the skills that the model may load. */
  skills: z.array(z.string()),
  /** The connectors' tools, which keep the wording they had. */
  mcpTools: z.array(
    z.object({
      name: z.string(),
      description: z.string(),
      inputSchema: z.record(z.string(), z.unknown()),
    }),
  ),
  /** What was shortened to fit a short context. */
  trimmed: z.array(z.enum(["skills", "connectors", "instructions"])).optional(),
  memoryHash: z.string().optional(),
  /** Of what the administrator tells this model in particular. */
  modelPromptHash: z.string().optional(),
});
export type SystemSnapshot = z.infer<typeof SystemSnapshot>;
