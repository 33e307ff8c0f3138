import { z } from "zod";
import { AbsoluteUrl } from "./absolute-url.ts";
import { SshHost } from "./ssh.ts";

/** What a device may do for a server that its person uses. */
export const DeviceService = z.enum([
  "runner",
  "scratch",
  "ssh",
  "http",
  "ws",
  "mcp",
  "home",
  "computer",
  "browser",
]);
export type DeviceService = z.infer<typeof DeviceService>;

/** One of the person's connectors that the device runs as a program for the server. */
export const LentConnector = z.object({
  id: z.string().min(1).max(64),
  name: z.string().max(80),
  /** SHA-256 of `connectorFingerprintInput`, in lower-case hexadecimal. */
  fingerprint: z.string().regex(/^[0-9a-f]{64}$/),
});
export type LentConnector = z.infer<typeof LentConnector>;

/** An address on the device or its network that the server may reach through it. */
export const LentAddress = z.object({
  /** The provider or connector on the server that uses the address. */
  id: z.string().min(1).max(64),
  /** Requests and sockets stay at or below this URL. */
  baseUrl: AbsoluteUrl.max(2048),
});
export type LentAddress = z.infer<typeof LentAddress>;

/** What the person allows one server to do through this device. */
export const DeviceLending = z.object({
  scratch: z.boolean(),
  ssh: z.array(SshHost).max(500),
  connectors: z.array(LentConnector).max(200).default([]),
  http: z.array(LentAddress).max(200).default([]),
  home: z.boolean().default(true),
});
export type DeviceLending = z.infer<typeof DeviceLending>;

/** Holds while the person allowed nothing: the home folder's configuration stays readable. */
export const NO_LENDING: DeviceLending = {
  scratch: false,
  ssh: [],
  connectors: [],
  http: [],
  home: true,
};

/**
 * The text whose hash stands for the person's consent to run a connector. Values of environment
 * variables aren't part of it, so a new key or token needs no new consent.
 */
export function connectorFingerprintInput(
  command: string,
  args: readonly string[],
  envKeys: readonly string[],
): string {
  return JSON.stringify([command, args, [...new Set(envKeys)].sort()]);
}

/** Environment variables that change which code a program loads or runs. */
export const UNSAFE_CONNECTOR_ENV = new RegExp(
  [
    "^(?:LD_|DYLD_|NPM_CONFIG_|GIT_)",
    "^(?:NODE_OPTIONS|NODE_PATH|PATH|PATHEXT|PERLLIB|BASH_ENV|ENV|SHELLOPTS|BASHOPTS|PS4)$",
    "^(?:PROMPT_COMMAND|IFS|CLASSPATH|COMSPEC|HOME|USERPROFILE|ELECTRON_RUN_AS_NODE)$",
    "^PYTHON(?:PATH|STARTUP|HOME|INSPECT)$",
    "^PERL5(?:LIB|OPT)$",
    "^RUBY(?:OPT|LIB)$",
    "^(?:JAVA_TOOL|_JAVA|JDK_JAVA)_OPTIONS$",
  ].join("|"),
  "i",
);
