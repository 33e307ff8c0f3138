import { z } from "zod";
import type { DeviceService } from "./device-lending.ts";
import { DeviceSshConnection, SshAnswers } from "./device-start.ts";
import { McpImportEntry } from "./mcp.ts";

/** One call of a server to a device. */
export const DeviceRequest = z.discriminatedUnion("op", [
  z.object({
    op: z.literal("scratch.create"),
    // Both become folder names on the device.
    user: z.string().regex(/^[A-Za-z0-9_-]{1,64}$/),
    name: z.string().regex(/^scratch-\d{4}-\d{2}-\d{2}-[0-9a-f]{6}$/),
  }),
  z.object({ op: z.literal("ssh.hosts") }),
  z.object({
    op: z.literal("ssh.probe"),
    connection: DeviceSshConnection,
    answers: SshAnswers,
  }),
  z.object({
    op: z.literal("ssh.test"),
    connection: DeviceSshConnection,
    answers: SshAnswers,
  }),
  z.object({ op: z.literal("providers.detect") }),
  z.object({ op: z.literal("images.detect") }),
  z.object({ op: z.literal("home.scan") }),
  z.object({ op: z.literal("home.read"), path: z.string().min(1).max(4096) }),
  z.object({ op: z.literal("mcp.import") }),
  z.object({
    op: z.literal("computer"),
    /** Empty when the call is for no session, as when asking whether computer use is on. */
    sessionId: z.string().max(100),
    method: z.string().min(1).max(64),
    params: z.unknown().optional(),
  }),
  z.object({
    op: z.literal("browser"),
    method: z.string().min(1).max(64),
    params: z.unknown().optional(),
  }),
]);
export type DeviceRequest = z.infer<typeof DeviceRequest>;

/**
 * The service that a device must have listed before it is sent a request. A device drops what it
 * can't parse, so a request that it doesn't know would wait for an answer that never comes.
 */
export const REQUEST_SERVICE: Readonly<Record<DeviceRequest["op"], DeviceService>> = {
  "scratch.create": "scratch",
  "ssh.hosts": "ssh",
  "ssh.probe": "ssh",
  "ssh.test": "ssh",
  "providers.detect": "http",
  // Not `http`: some devices lend that and don't know this request, while all that lend `ws` do.
  "images.detect": "ws",
  "home.scan": "home",
  "home.read": "home",
  "mcp.import": "mcp",
  computer: "computer",
  browser: "browser",
};

/** What a server accepts as the answer to `mcp.import`. */
export const McpImportList = z.array(McpImportEntry).max(500);
export type McpImportList = z.infer<typeof McpImportList>;

const FolderPath = z.string().max(4096);

/**
 * The person's configuration in a device's home folder, read in one go, so that the server finds
 * skills, commands, plugins and instruction files there as if it listed the folders itself.
 */
export const HomeScan = z.object({
  home: FolderPath,
  sep: z.enum(["/", "\\"]),
  /** The names in each folder. */
  dirs: z.record(FolderPath, z.array(z.string().max(1024)).max(5000)),
  /** Null where a file is missing, too large or may not be read. */
  files: z.record(FolderPath, z.string().nullable()),
  /** Where each path leads through symbolic links. */
  real: z.record(FolderPath, FolderPath),
  /** What a server uses of the person's Claude Code settings; null without a readable file. */
  settings: z
    .object({
      permissions: z.object({
        allow: z.array(z.string()),
        ask: z.array(z.string()),
        deny: z.array(z.string()),
      }),
      hooks: z.unknown().optional(),
      enabledPlugins: z.record(z.string(), z.unknown()),
    })
    .nullable(),
});
export type HomeScan = z.infer<typeof HomeScan>;
