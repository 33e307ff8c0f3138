import { z } from "zod";
import { AbsoluteUrl } from "./absolute-url.ts";
import { SshHost } from "./ssh.ts";

/** How a device reaches an SSH host with its own `ssh`. */
export const DeviceSshConnection = z.object({
  name: z.string().min(1).max(80),
  host: SshHost,
  port: z.int().min(1).max(65535).nullable(),
  /** A private key on the device. */
  keyPath: z
    .string()
    .max(1024)
    .regex(
      /^(?:~\/|\/|[A-Za-z]:[\\/])[^\x00-\x1f]*$/,
      "An absolute path or one in the home folder.",
    )
    .nullable(),
});
export type DeviceSshConnection = z.infer<typeof DeviceSshConnection>;

/** What the device's ssh answers when it asks. */
export const SshAnswers = z.object({
  /** Accept a host key that ssh doesn't know. */
  trust: z.boolean(),
  /** The key that the person saw and accepted; on the way to a host there may be others. */
  fingerprint: z.string().max(200).optional(),
  password: z.string().max(4096).optional(),
  /**
   * The passwords of hosts that say who they are when they ask: the host itself, and those on the way
   * to it. No other one gets any. Absent from older servers, whose `password` is for all of them.
   */
  hosts: z
    .array(z.object({ host: z.string().min(1).max(300), password: z.string().max(4096) }))
    .max(10)
    .optional(),
  /** The person was asked for a key's passphrase, so `password` may answer that prompt too. */
  passphrase: z.boolean().optional(),
});
export type SshAnswers = z.infer<typeof SshAnswers>;

/** What one trial run of `ssh` showed. */
export const SshProbe = z.object({
  /** Null when ssh failed to start or was killed. */
  code: z.int().nullable(),
  stderr: z.string().max(65_536),
  prompts: z.array(z.string().max(4096)).max(20),
});
export type SshProbe = z.infer<typeof SshProbe>;

/**
 * The only environment that a server may give a runner on an SSH host. Any other name is refused:
 * most could make programs there run something else.
 */
export const SafeEnv = z.strictObject({
  GIT_CEILING_DIRECTORIES: z.string().max(4096).optional(),
});
export type SafeEnv = z.infer<typeof SafeEnv>;

export const HeaderMap = z.record(z.string().max(256), z.string().max(16_384));
export type HeaderMap = z.infer<typeof HeaderMap>;

/** The id of a lent address. */
const Target = z.string().min(1).max(64);

const ConnectorEnv = z.record(
  z
    .string()
    .max(200)
    .regex(/^[A-Za-z_][A-Za-z0-9_]*$/),
  z.string().max(65_536),
);

/** What a server asks a device to run behind a new channel. */
export const DeviceStart = z.discriminatedUnion("kind", [
  z.object({
    kind: z.literal("ssh"),
    connection: DeviceSshConnection,
    answers: SshAnswers,
    root: z.string().min(1).max(4096),
    env: SafeEnv,
  }),
  z.object({
    kind: z.literal("http"),
    target: Target,
    method: z.enum(["GET", "HEAD", "POST", "PUT", "PATCH", "DELETE"]),
    url: AbsoluteUrl.max(8192),
    headers: HeaderMap,
    /** Base64. */
    body: z.string().max(67_108_864).optional(),
  }),
  z.object({
    kind: z.literal("ws"),
    target: Target,
    url: AbsoluteUrl.max(8192),
    headers: HeaderMap,
  }),
  z.object({
    kind: z.literal("mcp"),
    connectorId: z.string().min(1).max(64),
    command: z.string().min(1).max(4096),
    args: z.array(z.string().max(8192)).max(200),
    env: ConnectorEnv,
  }),
]);
export type DeviceStart = z.infer<typeof DeviceStart>;

/** The largest message relayed through a `ws` channel, either way. */
export const MAX_SOCKET_FRAME_BYTES = 33_554_432;

/** One line that a `ws` channel sends to the server. */
export const DeviceSocketLine = z.union([
  z.strictObject({ open: z.literal(true) }),
  z.strictObject({ text: z.string() }),
  /** Base64. */
  z.strictObject({ binary: z.string() }),
  z.strictObject({ close: z.literal(true) }),
  /** Codes in use: `too_large`, `refused` and `timeout`; none for a plain connection failure. */
  z.strictObject({ error: z.string().max(500), code: z.string().max(64).optional() }),
]);
export type DeviceSocketLine = z.infer<typeof DeviceSocketLine>;

/** One text message that the server sends through a relayed socket. */
export const DeviceSocketSend = z.strictObject({ text: z.string() });
export type DeviceSocketSend = z.infer<typeof DeviceSocketSend>;
