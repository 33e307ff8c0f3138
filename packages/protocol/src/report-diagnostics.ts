/** Facts about the computers and the set-up of who reports a problem, free of names and secrets. */
import { z } from "zod";
import { REPORT_LIMITS } from "./report-limits.ts";

/** Text of at most so many characters. */
const text = (most: number) => z.string().max(most);
const atLeastZero = z.number().min(0);

export const ReportGpu = z.object({
  name: text(200),
  vendor: text(80).optional(),
  driver: text(80).optional(),
  vramBytes: atLeastZero.optional(),
  vramFreeBytes: atLeastZero.optional(),
  /** Where the facts were read, like "webgl" or "nvidia-smi". */
  source: text(40),
});
export type ReportGpu = z.infer<typeof ReportGpu>;

export const ReportDisplay = z.object({
  width: z.number(),
  height: z.number(),
  scale: z.number(),
  refreshHz: z.number().optional(),
  primary: z.boolean().optional(),
});
export type ReportDisplay = z.infer<typeof ReportDisplay>;

/** One computer. */
export const ReportSystem = z.object({
  os: z.object({
    platform: text(20),
    name: text(120).optional(),
    release: text(80).optional(),
    arch: text(20).optional(),
    locale: text(40).optional(),
    timeZone: text(60).optional(),
  }),
  hardware: z
    .object({
      /** The maker's name of the model, never a serial number. */
      model: text(80).optional(),
      cpu: z
        .object({ model: text(200), cores: z.int().min(0), speedMHz: z.number().optional() })
        .optional(),
      memory: z.object({ totalBytes: atLeastZero, freeBytes: atLeastZero.optional() }).optional(),
      gpus: z.array(ReportGpu).max(16).optional(),
      /** The disk that holds the app's data. */
      disk: z.object({ totalBytes: atLeastZero, freeBytes: atLeastZero }).optional(),
      displays: z.array(ReportDisplay).max(16).optional(),
    })
    .default(() => ({})),
  runtime: z
    .object({
      node: text(40).optional(),
      electron: text(40).optional(),
      chrome: text(40).optional(),
      browser: text(80).optional(),
    })
    .default(() => ({})),
  container: z.boolean().optional(),
  uptimeSeconds: atLeastZero.optional(),
});
export type ReportSystem = z.infer<typeof ReportSystem>;

export const ReportProvider = z.object({
  type: text(40),
  /** A label that never gives a private address or name. */
  host: text(120),
  enabled: z.boolean(),
  keySet: z.boolean(),
  models: z.array(text(160)).max(60).optional(),
  status: z
    .object({
      ok: z.boolean(),
      version: text(80).optional(),
      latencyMs: z.number().optional(),
      modelCount: z.number().optional(),
      error: text(400).optional(),
    })
    .optional(),
});
export type ReportProvider = z.infer<typeof ReportProvider>;

export const ReportInferenceModel = z.object({
  name: text(160),
  sizeBytes: atLeastZero.optional(),
  vramBytes: atLeastZero.optional(),
  quantization: text(40).optional(),
  family: text(60).optional(),
  parameters: text(40).optional(),
  contextLength: z.number().optional(),
  expiresAt: text(60).optional(),
});
export type ReportInferenceModel = z.infer<typeof ReportInferenceModel>;

/** A local model server that was asked for the report. */
export const ReportInference = z.object({
  kind: text(40),
  host: text(120),
  version: text(80).optional(),
  models: z.array(ReportInferenceModel).max(100).optional(),
  loaded: z.array(ReportInferenceModel).max(32).optional(),
  devices: z
    .array(
      z.object({
        name: text(200),
        type: text(40).optional(),
        vramBytes: z.number().optional(),
        vramFreeBytes: z.number().optional(),
      }),
    )
    .max(16)
    .optional(),
  slots: z.number().optional(),
  notes: z.record(text(60), z.string()).optional(),
  error: text(400).optional(),
});
export type ReportInference = z.infer<typeof ReportInference>;

export const ReportDiagnostics = z.object({
  collectedAt: z.number(),
  /** The computer that the person reports from. */
  client: ReportSystem.optional(),
  backend: ReportSystem.extend({
    kind: z.enum(["desktop", "server"]),
    dataBytes: z.number().optional(),
    blobBytes: z.number().optional(),
    counts: z.record(text(40), z.number()).optional(),
  }).optional(),
  /** Redacted, as the preferences: no secret, header, address or free text. */
  settings: z.unknown().optional(),
  prefs: z.unknown().optional(),
  providers: z.array(ReportProvider).max(40).optional(),
  imageProviders: z.array(ReportProvider).max(40).optional(),
  inference: z.array(ReportInference).max(12).optional(),
  connectors: z
    .array(
      z.object({
        type: text(40),
        status: text(40),
        tools: z.number().optional(),
        error: text(400).optional(),
      }),
    )
    .max(80)
    .optional(),
  computerUse: z
    .object({
      available: z.boolean(),
      enabled: z.boolean().optional(),
      helper: text(80).optional(),
      notes: z.record(text(60), z.string()).optional(),
    })
    .optional(),
  /** The last lines of the desktop's log, redacted. */
  log: z.array(text(2000)).max(REPORT_LIMITS.logLines).optional(),
  lastError: z.object({ message: text(2000), at: z.number() }).optional(),
  notes: z.record(text(60), text(400)).optional(),
});
export type ReportDiagnostics = z.infer<typeof ReportDiagnostics>;
