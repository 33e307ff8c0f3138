import { MemorySection, memoryLines } from "@velmora/protocol/memory";
import { z } from "zod";
import { arr, parseJson, rec } from "../loose-values.ts";

/** Facts as a model writes them: one text with a fact on each line, or a list. */
const Facts = z
  .union([z.string(), z.array(z.string())])
  .transform((facts) => [facts].flat().flatMap(memoryLines));

/** One change of memory, as a model asks for it. */
export const ModelOp = z.object({
  op: z.enum(["create", "update", "delete"]),
  id: z.string().optional(),
  /** Also names which of the sections with one entry to update, or where to move an entry. */
  section: MemorySection.optional(),
  title: z.string().optional(),
  summary: z.string().optional(),
  details: Facts.optional(),
  add: Facts.optional(),
  replace: z.array(z.object({ old: z.string(), new: z.string() })).optional(),
  remove: Facts.optional(),
  /** It is about a private topic, like health or beliefs. */
  personal: z.boolean().optional(),
  /** The project that a `project` entry belongs to. */
  project: z.string().optional(),
});
export type ModelOp = z.infer<typeof ModelOp>;

/** Reads a model's reply: text around its JSON object and invalid changes do no harm. */
export function parseOps(reply: string): ModelOp[] {
  const json = reply.slice(reply.indexOf("{"), reply.lastIndexOf("}") + 1);
  return arr(rec(parseJson(json)).ops).flatMap((op) => {
    const parsed = ModelOp.safeParse(op);
    return parsed.success ? [parsed.data] : [];
  });
}
