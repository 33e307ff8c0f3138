import { z } from "zod";
import { AUTHOR, OWN_PAGES, UPDATE_FEED_URL, UPDATE_PUBLIC_KEY } from "./build.ts";

/** The application's names and version, the same in every process. */
export const APP = {
  name: "Velmora",
  id: "dev.velmora.app",
  /** The configuration folder in the home folder, and the settings folder in a project. */
  dirName: ".velmora",
  /** Prefix of the desktop's URL schemes, and the scheme of invite links. */
  scheme: "velmora",
  cookie: "velmora_session",
  version: "0.10.19-beta.1",
  author: AUTHOR,
  releases: OWN_PAGES.releases,
  changelog: OWN_PAGES.changelog,
  docs: OWN_PAGES.docs,
  updateFeed: UPDATE_FEED_URL,
  updatePublicKey: UPDATE_PUBLIC_KEY,
} as const;

/**
 * What a backend says about itself, so that clients offer what it can do. Each flag is absent from
 * backends older than the flag; unless told otherwise, absent then means without the ability.
 */
export const AppInfo = z.object({
  name: z.string(),
  version: z.string(),
  surface: z.enum(["desktop", "web"]),
  /** The operating system, as Node.js names it. */
  platform: z.string(),
  dataDir: z.string(),
  /** On a server: which services it takes from linked desktops. */
  deviceLink: z.object({ protocol: z.number(), services: z.array(z.string()) }).optional(),
  imageGeneration: z.boolean().optional(),
  /** Invite links work. Absent: on a desktop they do, on a server they don't. */
  coopLinks: z.boolean().optional(),
  /** Chat and Cowork are one kind of conversation. Absent: as the settings say. */
  unifiedChat: z.boolean().optional(),
  planAuto: z.boolean().optional(),
  auditLog: z.boolean().optional(),
  usageLimits: z.boolean().optional(),
  videoGeneration: z.boolean().optional(),
  audioGeneration: z.boolean().optional(),
  terminalSignIn: z.boolean().optional(),
  /** A phone's own models are offered to that phone alone. Absent: everywhere. */
  deviceOnlyModels: z.boolean().optional(),
  /** This desktop's backend can be shared on the local network. */
  networkShare: z.boolean().optional(),
  /** This connection came through such a share: one person, no accounts to manage. */
  sharedComputer: z.boolean().optional(),
  /** False: an administrator turned problem reports off. */
  reports: z.boolean().optional(),
});
export type AppInfo = z.infer<typeof AppInfo>;

/** Content-Security-Policy of the window UI's pages where the backend serves them. */
export const APP_CSP = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  // blob: for still frames that a page takes from a generated video.
  "media-src 'self' blob:",
  "font-src 'self' data:",
  "connect-src 'self'",
  "frame-src 'self' blob:",
  "worker-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'self'",
  "frame-ancestors 'none'",
].join("; ");

/**
 * Content-Security-Policy of the sandboxed pages that run artifacts and inline visuals. They
 * compile code inside the page, so scripts may do much, but reach nothing outside.
 */
export const artifactRuntimeCsp = (scriptOrigin: string) =>
  [
    "sandbox allow-scripts",
    "default-src 'none'",
    `script-src ${scriptOrigin} 'unsafe-inline' 'unsafe-eval' blob:`,
    `style-src ${scriptOrigin} 'unsafe-inline'`,
    "img-src data: blob:",
    "font-src data:",
    "connect-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
  ].join("; ");
