/** Problem reports and feature requests, as they are sent to the report collector. */
import { z } from "zod";
import { ReportDiagnostics } from "./report-diagnostics.ts";
import { REPORT_LIMITS } from "./report-limits.ts";

export const ReportKind = z.enum(["issue", "feature"]);
export type ReportKind = z.infer<typeof ReportKind>;

export const REPORT_IMAGE_TYPES = ["image/webp", "image/jpeg", "image/png"] as const;
export const ReportImageType = z.enum(REPORT_IMAGE_TYPES);
export type ReportImageType = z.infer<typeof ReportImageType>;

/** The app that sends the report. */
export const ReportApp = z.object({
  version: z.string().max(40),
  channel: z.string().max(20).optional(),
  packaged: z.boolean().optional(),
  surface: z.enum(["desktop", "web", "cli"]),
  /** The desktop on its own backend or on a server, a browser on a server, or the terminal app. */
  mode: z.enum(["desktop-local", "desktop-server", "web", "cli"]),
  serverVersion: z.string().max(40).optional(),
  window: z.object({ width: z.number(), height: z.number(), ratio: z.number() }).optional(),
  theme: z.enum(["light", "dark"]).optional(),
  language: z.string().max(40).optional(),
});
export type ReportApp = z.infer<typeof ReportApp>;

const positive = z.int().positive();

export const ReportScreenshotInfo = z.object({
  /** Its place in the list. */
  name: z.string().regex(/^shot[0-3]$/),
  mime: ReportImageType,
  width: positive,
  height: positive,
  bytes: positive,
});
export type ReportScreenshotInfo = z.infer<typeof ReportScreenshotInfo>;

/** The first part of the upload; the conversation's excerpt and the screenshots follow it. */
export const ReportEnvelope = z.object({
  v: z.literal(1),
  kind: ReportKind,
  title: z.string().trim().min(1).max(REPORT_LIMITS.titleMax),
  description: z.string().trim().min(1).max(REPORT_LIMITS.descriptionMax),
  /** How to reach the person, as they typed it. */
  contact: z.string().max(REPORT_LIMITS.contactMax).optional(),
  app: ReportApp,
  diagnostics: ReportDiagnostics.optional(),
  attachments: z.object({
    chat: z.boolean(),
    screenshots: z.array(ReportScreenshotInfo).max(REPORT_LIMITS.screenshots),
  }),
  createdAt: z.number(),
});
export type ReportEnvelope = z.infer<typeof ReportEnvelope>;

/** The collector's answer to a report that it took. */
export const ReportReceipt = z.object({ id: z.string(), receivedAt: z.number() });
export type ReportReceipt = z.infer<typeof ReportReceipt>;

/** What the collector asks before it takes a report: a hash that begins with so many zero bits. */
export const ReportChallenge = z.object({
  challenge: z.string().max(300),
  bits: z.int().min(0).max(30),
  expiresAt: z.number(),
});
export type ReportChallenge = z.infer<typeof ReportChallenge>;
