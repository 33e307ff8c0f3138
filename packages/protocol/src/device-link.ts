import { z } from "zod";
import { DeviceLending } from "./device-lending.ts";
import { DeviceRequest } from "./device-request.ts";
import { DeviceStart } from "./device-start.ts";

/** The link's version. Version 2 added `start`, requests and lending. */
export const DEVICE_LINK_PROTOCOL = 2;

export const DEVICE_LINK_PATH = "/api/devices/link";

/** Headers of the link's opening request; they carry the fields of `DeviceInfo`. */
export const DEVICE_HEADERS = {
  id: "x-velmora-device-id",
  name: "x-velmora-device-name",
  platform: "x-velmora-device-platform",
} as const;

/** How often the server pings, and how often both ends check that the other still lives. */
export const DEVICE_LINK_PING_MS = 10_000;

/** Platforms of a browser extension that keeps a link of its own. */
export const EXTENSION_PLATFORMS: readonly string[] = ["chrome-extension", "firefox-extension"];

export function isExtensionPlatform(platform: string): boolean {
  return EXTENSION_PLATFORMS.includes(platform);
}

export const DeviceInfo = z.object({
  id: z.guid(),
  name: z.string().min(1).max(120),
  platform: z.string().min(1).max(40),
});
export type DeviceInfo = z.infer<typeof DeviceInfo>;

/** The credentials of a WebSocket sign-in. */
export const WsAuth = z.object({
  token: z.string().min(1).max(512),
  device: DeviceInfo.optional(),
});
export type WsAuth = z.infer<typeof WsAuth>;

/** What a device says about itself when its link opens, and again when any of it changed. */
export const DeviceHello = z.object({
  protocol: z.int().min(2),
  app: z.string().max(40),
  /** Texts, not `DeviceService`: a newer device may list services that this server doesn't know. */
  services: z.array(z.string().max(40)).max(40),
  lending: DeviceLending,
  home: z.string().max(4096),
  sep: z.enum(["/", "\\"]),
  os: z.string().max(40),
  arch: z.string().max(40),
  /** Sent by a browser extension that links by itself. */
  extension: z
    .object({
      installId: z.guid(),
      browser: z.enum(["chrome", "firefox"]),
      /** The desktop on the same computer, when the extension is connected to one too. */
      hostDeviceId: z.guid().optional(),
      /** False: only for sessions whose own device is the extension or that desktop. */
      remote: z.boolean(),
    })
    .optional(),
  /** The extension installs that a desktop relays, so that no browser is counted twice. */
  browserInstalls: z.array(z.guid()).max(8).optional(),
});
export type DeviceHello = z.infer<typeof DeviceHello>;

/** One channel's name, chosen by the server and unique within its link. */
export const Channel = z.string().min(1).max(64);
export type Channel = z.infer<typeof Channel>;

/** One line of a channel's traffic, without its line end. */
export const Line = z.string().max(67_108_864);
export type Line = z.infer<typeof Line>;

const RequestId = z.int().min(0);

export const ServerToDevice = z.discriminatedUnion("t", [
  /** Asks for a runner in a folder. */
  z.object({ t: z.literal("open"), channel: Channel, root: z.string().min(1).max(4096) }),
  z.object({ t: z.literal("start"), channel: Channel, service: DeviceStart }),
  z.object({ t: z.literal("line"), channel: Channel, line: Line }),
  z.object({ t: z.literal("close"), channel: Channel }),
  z.object({ t: z.literal("req"), id: RequestId, request: DeviceRequest }),
  z.object({ t: z.literal("ping") }),
]);
export type ServerToDevice = z.infer<typeof ServerToDevice>;

/**
 * Why a device didn't do a request: the person didn't allow it there, the app there can't, or it
 * was tried and failed.
 */
export const DeviceRefusal = z.enum(["refused", "unsupported", "failed"]);
export type DeviceRefusal = z.infer<typeof DeviceRefusal>;

export const DeviceToServer = z.discriminatedUnion("t", [
  z.object({ t: z.literal("hello"), hello: DeviceHello }),
  z.object({ t: z.literal("opened"), channel: Channel }),
  z.object({ t: z.literal("line"), channel: Channel, line: Line }),
  /** A line of the program's error output. */
  z.object({ t: z.literal("log"), channel: Channel, line: z.string().max(8192) }),
  /** The channel ended or never opened; people see the reason. */
  z.object({ t: z.literal("closed"), channel: Channel, reason: z.string().max(500) }),
  z.object({
    t: z.literal("res"),
    id: RequestId,
    ok: z.boolean(),
    value: z.unknown().optional(),
    code: DeviceRefusal.optional(),
    error: z.string().max(2000).optional(),
  }),
  z.discriminatedUnion("event", [
    z.object({
      t: z.literal("event"),
      event: z.literal("lending.changed"),
      lending: DeviceLending,
    }),
    z.object({ t: z.literal("event"), event: z.literal("home.changed") }),
  ]),
  z.object({ t: z.literal("pong") }),
]);
export type DeviceToServer = z.infer<typeof DeviceToServer>;
