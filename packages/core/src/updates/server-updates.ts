/*
 * Tells which newer version a server could get and has its updater install it. `status` joins the
 * updater's view with the newest version found, and `update` decides from that status whether and
 * how to order the installation. The newest version, the last error and the running lookup are
 * shared between calls, so callers at the same time cause one lookup per channel. Until
 * `useChannel` is called, the channel is stable.
 */
import { APP } from "@velmora/protocol/app";
import type {
  ServerUpdateJob,
  ServerUpdateStatus,
  UpdateChannel,
} from "@velmora/protocol/server-updates";
import type { Clock } from "../clock.ts";
import { messageOf } from "../message-of.ts";
import { newestVersion, type VersionSource } from "./newest-version.ts";
import { ServerUpdateError } from "./server-update-error.ts";
import { REQUEST_TIMEOUT_MS, Updater, type UpdaterView } from "./updater.ts";
import { MANUAL_UPDATE, tooOldForBetas, updaterUpdateCommand } from "./updater-commands.ts";

export interface ServerUpdatesDeps extends VersionSource {
  /** The version that runs. */
  readonly version: string;
  readonly updater?: { readonly url: string; readonly secretFile: string } | undefined;
  /** The image that the server was started from, where the deployment tells. */
  readonly image?: string | undefined;
  readonly clock: Pick<Clock, "now" | "timeout">;
}

export type UpdaterState =
  | {
      readonly ok: true;
      readonly job: ServerUpdateJob;
      readonly downloadsAhead: boolean;
      readonly exactVersions: boolean;
      /** The server was built from source, so there are no images of it. */
      readonly source: boolean;
    }
  /** Without an updater there is no error either. */
  | { readonly ok: false; readonly error: string | null };

/** How long a newest version counts as such. */
const CACHE_MS = 10 * 60_000;
/**
 * After a failed check, a version already known for the channel is kept this long before the next
 * try. With none known, the next call tries at once.
 */
const RETRY_MS = 60_000;

/** A server's newer versions, and the updater that installs them. */
export class ServerUpdates {
  readonly version: string;
  readonly #deps: ServerUpdatesDeps;
  readonly #updater: Updater | null;
  #readChannel = (): UpdateChannel => "stable";
  /**
   * Stays after a failed lookup and after a switch of channels, so readers must compare its
   * channel first.
   */
  #latest: { version: string; checkedAt: number; channel: UpdateChannel } | undefined;
  #latestError: { message: string; at: number } | undefined;
  /**
   * The one lookup that runs; `#lookUp` clears it when it ends, whether or not it succeeded.
   */
  #pending: { channel: UpdateChannel; done: Promise<void> } | undefined;

  constructor(deps: ServerUpdatesDeps) {
    const { repo, updater, version } = deps;
    // The name becomes part of the API's path, so it must be two plain parts around one slash:
    // "velmora/app" passes, "velmora" doesn't.
    if (repo !== undefined && !/^[\w.-]+\/[\w.-]+$/.test(repo)) {
      throw new Error(`VELMORA_UPDATES_REPO must be owner/repo, not "${repo}".`);
    }
    this.version = version;
    this.#deps = deps;
    this.#updater = updater ? new Updater({ ...deps, ...updater }) : null;
  }

  get channel(): UpdateChannel {
    return this.#readChannel();
  }

  /** Where newer versions are looked for, asked anew each time. */
  useChannel(channel: () => UpdateChannel): void {
    this.#readChannel = channel;
  }

  /** The version that the updater has to be told: the images of betas have no other name. */
  exactVersion(target: string): string | undefined {
    return this.channel === "beta" ? target : undefined;
  }

  updaterUpdate(target: string | undefined): string {
    return updaterUpdateCommand(this.#deps.image, target);
  }

  /**
   * Asks the updater and the version source side by side. A failure of either lands in the status
   * as text, so one can fail while the other's answer is still shown.
   */
  async status(refresh = false): Promise<ServerUpdateStatus> {
    const [updater] = await Promise.all([this.#updater?.status(), this.#checkLatest(refresh)]);
    const usable = updater?.ok ? updater : null;
    // Read after the waiting, as the channel may have been switched meanwhile. A version found for
    // another channel is then left out.
    const { channel } = this;
    const latest = this.#latest?.channel === channel ? this.#latest : undefined;
    return {
      version: this.version,
      latest: latest ? { version: latest.version, checkedAt: latest.checkedAt } : null,
      latestError: this.#latestError?.message ?? null,
      install: this.#installBy(usable),
      image: usable?.image ?? this.#deps.image ?? null,
      updaterError: updater && !updater.ok ? updater.error : null,
      job: usable?.job ?? null,
      channel,
      exactVersions: usable ? usable.features.includes("version") : null,
      updaterUpdate: this.updaterUpdate(latest?.version),
    };
  }

  /** Has the updater install the newest version, and answers once it has agreed. */
  async update(): Promise<ServerUpdateStatus> {
    // The order of the checks decides which reason an admin sees. Without a usable updater or a
    // known image, `install` is "source", and that is told even when the updater reported an
    // error.
    const { install, latest, updaterError, exactVersions } = await this.status();
    if (install === "source") throw new ServerUpdateError("source_build", SOURCE_BUILD);
    if (!this.#updater) throw new ServerUpdateError("no_updater", NO_UPDATER);
    if (updaterError !== null) throw new ServerUpdateError("updater_failed", updaterError);
    const version = latest ? this.exactVersion(latest.version) : undefined;
    // Sending a version to an updater that doesn't list the feature is avoided; the admin gets the
    // command that updates the updater first.
    if (version !== undefined && !exactVersions) {
      throw new ServerUpdateError("updater_old", tooOldForBetas(this.updaterUpdate(version)));
    }
    // False because nothing was downloaded ahead.
    await this.#updater.update(false, version);
    return this.status();
  }

  /** Looks anew. Answers what is known then, which may be from another channel. */
  async refreshLatest(): Promise<string | undefined> {
    await this.#checkLatest(true);
    return this.#latest?.version;
  }

  async updaterState(): Promise<UpdaterState> {
    const view = await this.#updater?.status();
    if (!view) return { ok: false, error: null };
    // A failed view already has the shape of a failed state.
    if (!view.ok) return view;
    const { job, features, isSourceBuild } = view;
    return {
      ok: true,
      job,
      downloadsAhead: features.includes("pull"),
      exactVersions: features.includes("version"),
      source: isSourceBuild,
    };
  }

  pull(version: string | undefined): Promise<"started" | "running" | "unsupported"> {
    return this.#theUpdater().pull(version);
  }

  /** @param pulled the version was downloaded ahead */
  install(pulled: boolean, version: string | undefined): Promise<void> {
    return this.#theUpdater().update(pulled, version);
  }

  #theUpdater(): Updater {
    if (!this.#updater) throw new ServerUpdateError("no_updater", NO_UPDATER);
    return this.#updater;
  }

  /**
   * Only a usable updater can tell how the server was built. Otherwise a configured image means
   * that it can be pulled by hand, and no image is taken for a source build.
   */
  #installBy(updater: Extract<UpdaterView, { ok: true }> | null): ServerUpdateStatus["install"] {
    if (updater) return updater.isSourceBuild ? "source" : "updater";
    return this.#deps.image ? "manual" : "source";
  }

  async #checkLatest(refresh: boolean): Promise<void> {
    const { channel } = this;
    if (!refresh && this.#isRecent(channel)) return;
    // A loop, because another waiter may start a lookup for yet another channel before this one
    // goes on.
    while (this.#pending && this.#pending.channel !== channel) await this.#pending.done;
    // Joins a lookup that already runs for this channel, even on a refresh. The new one suspends
    // at its first await, so its cleanup comes after this assignment.
    this.#pending ??= { channel, done: this.#lookUp(channel) };
    await this.#pending.done;
  }

  #isRecent(channel: UpdateChannel): boolean {
    if (this.#latest?.channel !== channel) return false;
    const now = this.#deps.clock.now();
    const failedAt = this.#latestError?.at ?? Number.NEGATIVE_INFINITY;
    // For example, a version found 11 minutes ago still counts if a check failed 30 seconds ago,
    // but not once that failure is a minute old.
    return now - this.#latest.checkedAt < CACHE_MS || now - failedAt < RETRY_MS;
  }

  async #lookUp(channel: UpdateChannel): Promise<void> {
    const { clock } = this.#deps;
    try {
      // One time limit covers the whole lookup, including both feed requests for the beta channel.
      const version = await newestVersion(this.#deps, channel, clock.timeout(REQUEST_TIMEOUT_MS));
      this.#latest = { version, checkedAt: clock.now(), channel };
      this.#latestError = undefined;
    } catch (error) {
      // Caught rather than thrown, so those who wait for the lookup go on with what is known. The
      // older version isn't touched.
      const message = `Couldn't check for a newer version: ${messageOf(error)}`;
      this.#latestError = { message, at: clock.now() };
    } finally {
      this.#pending = undefined;
    }
  }
}

/** What a server does for its updates, as its deployment has set it. */
export function serverUpdatesFromEnv(
  env: Readonly<Record<string, string | undefined>>,
  outside: Pick<ServerUpdatesDeps, "fetch" | "clock">,
): ServerUpdates {
  // An empty variable counts as unset, here and below. "off" turns off the feed alone: a
  // repository, if set, is still asked.
  const feed = env.VELMORA_UPDATE_FEED || APP.updateFeed;
  const url = env.VELMORA_UPDATER_URL;
  return new ServerUpdates({
    ...outside,
    version: APP.version,
    feed: feed === "off" ? null : feed,
    repo: env.VELMORA_UPDATES_REPO || undefined,
    token: env.VELMORA_UPDATES_TOKEN || undefined,
    updater: url ? { url, secretFile: env.VELMORA_UPDATER_SECRET || "/updater/secret" } : undefined,
    image: env.VELMORA_IMAGE || undefined,
  });
}

const SOURCE_BUILD = "This server was built from source; update it by rebuilding its image.";
const NO_UPDATER = `This server has no updater service. On its host, run: ${MANUAL_UPDATE}`;
