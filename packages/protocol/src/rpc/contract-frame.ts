/** What the groups of the procedure contract are written with. */
import { z } from "zod";

/**
 * A group is one plain object that maps a procedure's name to its schemas, checked with
 * `satisfies Procedures`, so that every entry keeps its exact types.
 */
export interface Procedure {
  readonly input: z.ZodType;
  readonly output: z.ZodType;
}
export type Procedures = Readonly<Record<string, Procedure>>;
export type Events = Readonly<Record<string, z.ZodType>>;

/** What one side of a connection serves: the calls it answers and the events it sends. */
export interface Contract {
  readonly procedures: Procedures;
  readonly events: Events;
}

/** The input of a procedure that takes nothing; fields sent anyway are dropped. */
export const Empty = z.object({});
export type Empty = z.infer<typeof Empty>;

/** The result of a procedure that only reports success. */
export const Ok = z.object({ ok: z.literal(true) });
export type Ok = z.infer<typeof Ok>;

export const Id = z.object({ id: z.string() });
export type Id = z.infer<typeof Id>;

/** A terminal's columns or rows. */
export const TerminalSize = z.int().min(2).max(1000);
export type TerminalSize = z.infer<typeof TerminalSize>;

/** A repository as owner, slash and name. */
export const Repo = z
  .string()
  .regex(/^(?!\.{1,2}\/)[\w.-]+\/(?!\.{1,2}$)[\w.-]+$/, "Use owner/repo.");
export type Repo = z.infer<typeof Repo>;

/** The state of the web search and of each search engine that it asks. */
export const SearchStatus = z.object({
  mode: z.enum(["auto", "searxng", "brave", "tavily"]),
  engines: z.array(
    z.object({
      id: z.string(),
      name: z.string(),
      kind: z.enum(["web", "news", "dev"]),
      state: z.enum(["ok", "limited", "unknown"]),
      retryAt: z.number().optional(),
      lastOkAt: z.number().optional(),
    }),
  ),
});
export type SearchStatus = z.infer<typeof SearchStatus>;
