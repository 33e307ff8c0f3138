/** What the desktop shell and the process that connects it to a server tell each other. */
import { z } from "zod";
import { LinkProblem } from "./connection.ts";
import { ShellAnswer, ShellRequest } from "./shell-messages.ts";

export const ToConnection = z.discriminatedUnion("kind", [
  ShellAnswer,
  /** Comes with the port of a window, which then talks with the server. */
  z.object({ kind: z.literal("connect"), token: z.string().optional() }),
  /** The person's sign-in; null when there is none. */
  z.object({ kind: z.literal("token"), token: z.string().nullable() }),
  /** The person changed what this computer lends the server. */
  z.object({ kind: z.literal("lending") }),
  /** Other browsers are connected to this computer's app now. */
  z.object({ kind: z.literal("browsers") }),
  /** The person wants to import connectors. */
  z.object({ kind: z.literal("importing") }),
  z.object({ kind: z.literal("shutdown") }),
]);
export type ToConnection = z.infer<typeof ToConnection>;

export const FromConnection = z.union([
  ShellRequest,
  z.discriminatedUnion("kind", [
    /** It listens from now on. */
    z.object({ kind: z.literal("ready") }),
    /** Null once the server is reached again. */
    z.object({ kind: z.literal("link"), problem: LinkProblem.nullable() }),
  ]),
]);
export type FromConnection = z.infer<typeof FromConnection>;
