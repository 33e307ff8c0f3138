/** Whether the desktop app runs on its own computer or against a server, and what it finds out there. */
import { z } from "zod";

/** What the person chose. */
export const Connection = z.discriminatedUnion("mode", [
  z.object({ mode: z.literal("local") }),
  z.object({ mode: z.literal("server"), serverUrl: z.string().max(2048) }),
]);
export type Connection = z.infer<typeof Connection>;

/** Why the server can't be reached. */
export const LinkProblem = z.object({
  code: z.string(),
  message: z.string(),
  /** On macOS the system's Local Network permission is the likely cause. */
  localNetwork: z.literal(true).optional(),
});
export type LinkProblem = z.infer<typeof LinkProblem>;

/** What a server answers at `/api/health`. */
export const Health = z.object({
  ok: z.literal(true),
  app: z.literal("velmora"),
  version: z.string().max(40).optional(),
  name: z.string().max(80).optional(),
  /** Its public address. */
  url: z.string().max(200).optional(),
});
export type Health = z.infer<typeof Health>;

/** A server on the local network. */
export const FoundServer = z.object({
  url: z.string(),
  /** How people tell it from others. */
  host: z.string(),
  version: z.string().nullable(),
  name: z.string().nullable(),
  publicUrl: z.string().optional(),
});
export type FoundServer = z.infer<typeof FoundServer>;
