import { z } from "zod";
import {
  MEMORY_DETAILS_MAX,
  MEMORY_SUMMARY_MAX,
  MEMORY_TITLE_MAX,
  MemoryChange,
  MemoryEntry,
  MemorySection,
} from "../../memory.ts";
import { Empty, Id, Ok, type Procedures } from "../contract-frame.ts";

/** The model that makes the change; without it the server chooses. */
const ChangingModel = z.string().min(1);
const MemoryChanges = z.object({ changes: z.array(MemoryChange) });

/** The memory of the person who is signed in. */
export const memoryProcedures = {
  "memory.list": { input: Empty, output: z.object({ entries: z.array(MemoryEntry) }) },
  "memory.get": { input: Id, output: MemoryEntry },
  "memory.delete": { input: Id, output: Ok },
  /** A model edits the memory as told, all of it or only one entry or section. */
  "memory.instruct": {
    input: z.object({
      text: z.string().trim().min(1).max(4_000),
      entryId: z.string().optional(),
      section: MemorySection.optional(),
      model: ChangingModel.optional(),
    }),
    output: MemoryChanges,
  },
  /** An edit by hand of one entry, or of a fixed section that isn't written yet. */
  "memory.update": {
    input: z.object({
      id: z.string().optional(),
      section: MemorySection.optional(),
      title: z.string().trim().min(1).max(MEMORY_TITLE_MAX).optional(),
      summary: z.string().max(MEMORY_SUMMARY_MAX).optional(),
      details: z.string().max(MEMORY_DETAILS_MAX).optional(),
    }),
    output: MemoryEntry,
  },
  /** A model merges in what another assistant remembered. */
  "memory.import": {
    input: z.object({
      text: z.string().trim().min(1).max(200_000),
      model: ChangingModel.optional(),
    }),
    output: MemoryChanges,
  },
} satisfies Procedures;
