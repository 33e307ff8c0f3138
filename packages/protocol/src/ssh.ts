import { z } from "zod";

const hostHint = "Use user@hostname or a host from ~/.ssh/config.";

/**
 * An SSH host as a person types it. It becomes an argument of `ssh`, so it may not begin with a
 * dash: ssh would read an option.
 */
export const SshHost = z
  .string()
  .trim()
  .min(1, hostHint)
  .max(255)
  .regex(/^(?!-)[A-Za-z0-9_.@:+-]+$/, hostHint);
export type SshHost = z.infer<typeof SshHost>;

export const SshConnectionInput = z.object({
  name: z.string().trim().min(1, "Give the connection a name.").max(80),
  host: SshHost,
  /** Null leaves the choice to ssh: what its configuration says, else 22. */
  port: z.int().min(1).max(65535).nullable().default(null),
  /** A private key to try besides those of ssh's configuration and agent. */
  keyPath: z.string().trim().max(1024).nullable().default(null),
  /** Where the folder picker starts on the host; null is the home folder. */
  folder: z.string().trim().max(1024).nullable().default(null),
});
export type SshConnectionInput = z.infer<typeof SshConnectionInput>;

export const SshConnection = SshConnectionInput.extend({ id: z.string() });
export type SshConnection = z.infer<typeof SshConnection>;

export const SshConnectionView = SshConnection.extend({ passwordSaved: z.boolean() });
export type SshConnectionView = z.infer<typeof SshConnectionView>;

/** What ssh asks while a connection is being made, put to the person. */
export const SshPrompt = z.discriminatedUnion("kind", [
  z.object({
    id: z.string(),
    kind: z.literal("hostkey"),
    /** The connection's name, or the host itself when it isn't a saved one. */
    connection: z.string(),
    host: z.string(),
    keyType: z.string(),
    fingerprint: z.string(),
  }),
  z.object({
    id: z.string(),
    kind: z.literal("password"),
    connection: z.string(),
    host: z.string(),
    /** The question as ssh printed it. */
    prompt: z.string(),
    /** An answer was already given in this attempt and refused. */
    retry: z.boolean(),
    /** False for one-time codes and for connections that aren't saved. */
    canSave: z.boolean(),
  }),
]);
export type SshPrompt = z.infer<typeof SshPrompt>;

/** Without `accept` or `password` the person said no, and the connection isn't made. */
export const SshAnswer = z.object({
  id: z.string(),
  accept: z.boolean().optional(),
  password: z.string().max(1024).optional(),
  /** Keep the password once it has worked; counts only where the prompt had `canSave`. */
  save: z.boolean().optional(),
});
export type SshAnswer = z.infer<typeof SshAnswer>;

export const SshTestResult = z.object({
  ok: z.boolean(),
  message: z.string(),
});
export type SshTestResult = z.infer<typeof SshTestResult>;
