/** How a server learns of newer versions and installs them, through an updater that runs beside it. */
import { z } from "zod";

/** Where newer versions are looked for: among the releases, or among betas too. */
export const UpdateChannel = z.enum(["stable", "beta"]);
export type UpdateChannel = z.infer<typeof UpdateChannel>;

/** One run of the updater. */
export const ServerUpdateJob = z.object({
  state: z.enum(["idle", "pulling", "restarting", "done", "failed"]),
  /** Why it failed, or else the last line that the update printed. */
  message: z.string().nullable(),
  startedAt: z.number().nullable(),
  finishedAt: z.number().nullable(),
  /** Bytes fetched so far. Older updaters don't tell. */
  progress: z
    .object({
      done: z.number(),
      total: z.number(),
      percent: z.number(),
      unpacking: z.boolean(),
    })
    .nullable()
    .default(null),
  /** When the new version was fetched and began to wait for its installation. */
  pulledAt: z.number().nullable().default(null),
});
export type ServerUpdateJob = z.infer<typeof ServerUpdateJob>;

export const ServerAutoUpdate = z.object({
  enabled: z.boolean(),
  state: z.enum(["idle", "downloading", "waiting", "installing", "failed"]),
  version: z.string().nullable(),
  /** The running turns and background jobs that hold the installation back. */
  waitingFor: z.object({ turns: z.number(), background: z.number() }).nullable(),
  error: z.string().nullable(),
  retryAt: z.number().nullable(),
  /** The updater fetches new versions in advance, so that installing takes only a moment. */
  downloadsAhead: z.boolean(),
});
export type ServerAutoUpdate = z.infer<typeof ServerAutoUpdate>;

/** What is optional here, older servers leave out. */
export const ServerUpdateStatus = z.object({
  version: z.string(),
  /** The newest version on the channel, as learned last. */
  latest: z.object({ version: z.string(), checkedAt: z.number() }).nullable(),
  /** Why it can't be learned right now. */
  latestError: z.string().nullable(),
  install: z.enum(["updater", "manual", "source"]),
  image: z.string().nullable(),
  updaterError: z.string().nullable(),
  job: ServerUpdateJob.nullable(),
  auto: ServerAutoUpdate.nullable().optional(),
  channel: UpdateChannel.optional(),
  /** Whether the updater can install a named version, as betas need; null without an updater. */
  exactVersions: z.boolean().nullable().optional(),
  /** The command that brings a too old updater up to date, to run on the server's machine. */
  updaterUpdate: z.string().optional(),
});
export type ServerUpdateStatus = z.infer<typeof ServerUpdateStatus>;

/** The code of the error that refuses a turn while an update installs: a notice, not a failure. */
export const UPDATING_ERROR_CODE = "updating";
