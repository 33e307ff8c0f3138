/** What the desktop shell and the backend process that it starts tell each other. */
import { z } from "zod";

const RequestId = z.int();
const Params = z.record(z.string(), z.unknown());
const Bytes = z.instanceof(Uint8Array);

/** What only the shell can do. */
export const ShellRequest = z.discriminatedUnion("op", [
  z.object({
    kind: z.literal("req"),
    id: RequestId,
    op: z.enum(["encrypt", "decrypt"]),
    value: z.string(),
  }),
  z.object({
    kind: z.literal("req"),
    id: RequestId,
    op: z.literal("computer"),
    /** Empty for the question whether the computer can be used at all. */
    sessionId: z.string(),
    method: z.string(),
    params: Params,
  }),
  z.object({
    kind: z.literal("req"),
    id: RequestId,
    op: z.literal("browser"),
    method: z.string(),
    params: Params,
  }),
]);
export type ShellRequest = z.infer<typeof ShellRequest>;

/** Why the process ends before it was ready, as a sentence for the person. */
export const StartFailure = z.object({ kind: z.literal("failed"), message: z.string() });

export const FromBackend = z.union([
  ShellRequest,
  z.discriminatedUnion("kind", [
    StartFailure,
    /** The backend listens from now on. */
    z.object({ kind: z.literal("ready") }),
    z.object({
      kind: z.literal("blob"),
      id: RequestId,
      found: z.boolean(),
      /** This and what follows only when the file was found. */
      bytes: Bytes.optional(),
      mime: z.string().optional(),
      /** Of the whole file, however little of it was asked for. */
      size: z.int().optional(),
    }),
    /** A folder on this computer is one of the backend's workspaces. */
    z.object({ kind: z.literal("trusted"), root: z.string() }),
    /** The shared sessions that guests may come back to at any time. */
    z.object({ kind: z.literal("coop-awake"), sessionIds: z.array(z.string()) }),
  ]),
]);
export type FromBackend = z.infer<typeof FromBackend>;

export const ShellAnswer = z.object({
  kind: z.literal("res"),
  id: RequestId,
  ok: z.boolean(),
  value: z.unknown().optional(),
  error: z.string().optional(),
});
export type ShellAnswer = z.infer<typeof ShellAnswer>;

export const FromShell = z.discriminatedUnion("kind", [
  ShellAnswer,
  /** Comes with the port of a window, which is then served. */
  z.object({ kind: z.literal("connect"), token: z.string().optional() }),
  z.object({
    kind: z.literal("blob"),
    id: RequestId,
    sha256: z.string(),
    /** An HTTP Range header. */
    range: z.string().optional(),
  }),
  z.object({
    kind: z.literal("computerEvent"),
    sessionId: z.string(),
    event: z.looseObject({ type: z.string() }),
  }),
  /** The person proved to the operating system who they are. */
  z.object({ kind: z.literal("removeScreenLock") }),
  z.object({ kind: z.literal("shutdown") }),
]);
export type FromShell = z.infer<typeof FromShell>;
