import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import type { ServerAutoUpdate } from "@velmora/protocol/server-updates";
import { compareVersions } from "@velmora/protocol/versions";
import { after } from "../after.ts";
import type { Clock } from "../clock.ts";
import { DAY_MS } from "../durations.ts";
import { messageOf } from "../message-of.ts";
import type { InstallAttempt, InstallMemory } from "./install-attempt.ts";
import type { ServerUpdates, UpdaterState } from "./server-updates.ts";
import { tooOldForBetas } from "./updater-commands.ts";

/** What would be cut off by a restart. */
export interface Activity {
  readonly turns: number;
  readonly background: number;
}

export type UpdateSource = Pick<
  ServerUpdates,
  | "version"
  | "exactVersion"
  | "updaterUpdate"
  | "refreshLatest"
  | "updaterState"
  | "pull"
  | "install"
>;

export interface AutoUpdateDeps {
  readonly source: UpdateSource;
  /** Whether admins want it. */
  readonly enabled: () => boolean;
  readonly activity: () => Activity;
  /** Keeps new turns from starting, until it is told false. */
  readonly hold: (isHeld: boolean) => void;
  /** An installation has begun, or isn't coming after all. */
  readonly announce: (event: EventPayload<AppContract, "server.updating">) => void;
  readonly log: (message: string) => void;
  readonly memory: InstallMemory;
  readonly clock: Pick<Clock, "now" | "sleep">;
  /** Between two looks for a newer version. */
  readonly intervalMs?: number;
  /** Between two looks at a download or an installation. */
  readonly watchMs?: number;
  /** How long nothing may run before an installation. */
  readonly quietMs?: number;
  /** How long an installation may take to restart the server. */
  readonly installTimeoutMs?: number;
}

const FIRST_LOOK_MS = 10_000;
const INTERVAL_MS = 60_000;
const WATCH_MS = 3_000;
const QUIET_MS = 3_000;
const INSTALL_TIMEOUT_MS = 5 * 60_000;
/** After an installation that changed nothing. */
const UNCHANGED_PAUSE_MS = DAY_MS;
/** After the first failure, the second, and all others in a row. */
const PAUSES_MS = [5, 15, 60].map((minutes) => minutes * 60_000);

type ReadyUpdater = Extract<UpdaterState, { ok: true }>;

/**
 * Keeps a server up to date: it downloads a newer version, waits until nobody is at work, keeps new
 * turns from starting, and has the updater replace the server. It also watches over the updates that
 * admins start, so that turns are held during those, and go on when one fails.
 */
export class AutoUpdate {
  readonly #deps: AutoUpdateDeps;
  readonly #intervalMs: number;
  readonly #watchMs: number;
  #state: ServerAutoUpdate["state"] = "idle";
  /** The version that it works towards. */
  #target: string | undefined;
  /** The version whose download was asked for. A finished download counts for no other. */
  #pullFor: string | undefined;
  #isPulled = false;
  #downloadsAhead = false;
  #error: string | null = null;
  #retryAt: number | null = null;
  /** In a row, for this version. */
  #failures = 0;
  #checkedAt = 0;
  #quietSince: number | null = null;
  #waitingFor: Activity | null = null;
  #installingSince = 0;
  #isHolding = false;
  #tried: InstallAttempt | null = null;
  #isLooking = false;
  /** A look was asked for while one ran. */
  #isPoked = false;
  /** Counts what admins did: a look that began before it must not undo it. */
  #adminActs = 0;
  #isStarted = false;
  #stopTimer = () => {};

  constructor(deps: AutoUpdateDeps) {
    this.#deps = deps;
    this.#intervalMs = deps.intervalMs ?? INTERVAL_MS;
    this.#watchMs = deps.watchMs ?? WATCH_MS;
  }

  start(firstMs = FIRST_LOOK_MS): void {
    this.#isStarted = true;
    this.#schedule(firstMs);
  }

  stop(): void {
    this.#isStarted = false;
    this.#stopTimer();
  }

  /** Looks at once: admins want it otherwise now. */
  poke(): void {
    this.#checkedAt = 0;
    this.#isPoked = this.#isLooking;
    this.#schedule(0);
  }

  /** An admin has begun an update. It is watched like an own one. */
  adopt(version: string | undefined): void {
    this.#adminActs += 1;
    this.#target ??= version;
    this.#beginInstalling(version);
    this.#schedule();
  }

  /** The update that an admin began was refused. */
  abandon(): void {
    this.#adminActs += 1;
    this.#endInstalling();
    this.#state = "idle";
  }

  snapshot(): ServerAutoUpdate {
    return {
      enabled: this.#deps.enabled(),
      state: this.#state,
      version: this.#target ?? null,
      waitingFor: this.#state === "waiting" ? this.#waitingFor : null,
      error: this.#error,
      retryAt: this.#state === "failed" ? this.#retryAt : null,
      downloadsAhead: this.#downloadsAhead,
    };
  }

  /** One look. The next one follows by itself. */
  async tick(): Promise<void> {
    if (this.#isLooking) return;
    this.#isLooking = true;
    const acts = this.#adminActs;
    try {
      await this.#look();
    } catch (error) {
      if (this.#adminActs === acts) await this.#fail(messageOf(error));
    } finally {
      this.#isLooking = false;
      this.#schedule(this.#isPoked ? 0 : undefined);
      this.#isPoked = false;
    }
  }

  #schedule(delay?: number): void {
    if (!this.#isStarted) return;
    const isWatching = this.#state !== "idle" && this.#state !== "failed";
    const ms = delay ?? (isWatching ? this.#watchMs : this.#intervalMs);
    this.#stopTimer();
    this.#stopTimer = after(this.#deps.clock, ms, () => void this.tick());
  }

  /** What a look awaits. It goes no further when an admin began or ended an update meanwhile. */
  async #awaited<Answer>(answer: Promise<Answer>): Promise<Answer> {
    const acts = this.#adminActs;
    const given = await answer;
    if (this.#adminActs !== acts) throw new Error("An admin has taken over.");
    return given;
  }

  async #look(): Promise<void> {
    if (this.#state === "installing") return this.#watchInstall();
    if (!this.#deps.enabled()) return this.#reset();
    if (this.#retryAt !== null) {
      if (this.#now() < this.#retryAt) return;
      this.#error = null;
      this.#retryAt = null;
      this.#state = "idle";
    }
    const target = await this.#findTarget();
    if (target === undefined || (await this.#leftUnchanged(target))) return;

    const { source } = this.#deps;
    const updater = await this.#awaited(source.updaterState());
    // Admins may have switched it off during the look.
    if (!this.#deps.enabled()) return this.#reset();
    if (!updater.ok) {
      if (updater.error === null) return this.#reset();
      throw new Error(updater.error);
    }
    if (updater.source) return this.#reset();
    this.#downloadsAhead = updater.downloadsAhead;
    const exact = source.exactVersion(target);
    if (exact !== undefined && !updater.exactVersions) {
      throw new Error(tooOldForBetas(source.updaterUpdate(exact)));
    }
    if (updater.job.state === "restarting") return this.#beginInstalling(target);
    const isReady = !updater.downloadsAhead || (await this.#isDownloaded(target, updater));
    if (isReady && this.#isQuiet()) await this.#install(target);
  }

  /** The version to install, if there is a newer one. */
  async #findTarget(): Promise<string | undefined> {
    const { source } = this.#deps;
    const now = this.#now();
    if (this.#target === undefined || now - this.#checkedAt >= this.#intervalMs) {
      this.#checkedAt = now;
      const found = await this.#awaited(source.refreshLatest());
      if (found !== undefined && compareVersions(found, source.version) <= 0) {
        this.#reset();
        return undefined;
      }
      if (found !== undefined && found !== this.#target) {
        this.#target = found;
        this.#pullFor = undefined;
        this.#isPulled = false;
        this.#failures = 0;
      }
    }
    if (this.#target === undefined) this.#state = "idle";
    return this.#target;
  }

  /** Whether this version was installed already, and the server still runs the old one. */
  async #leftUnchanged(target: string): Promise<boolean> {
    const { source, memory } = this.#deps;
    this.#tried ??= await this.#awaited(memory.load());
    if (this.#tried && compareVersions(source.version, this.#tried.target) >= 0) {
      await this.#forgetAttempt();
    }
    const until = (this.#tried?.at ?? 0) + UNCHANGED_PAUSE_MS;
    if (this.#tried?.target !== target || this.#now() >= until) return false;
    this.#state = "failed";
    this.#error = `Velmora ${target} was installed, but this server still runs ${source.version}. Its compose file may pin an image version: use the :latest tag, or update it by hand.`;
    this.#retryAt = until;
    return true;
  }

  async #isDownloaded(target: string, { job }: ReadyUpdater): Promise<boolean> {
    const { source, log } = this.#deps;
    if (job.state === "failed" && this.#pullFor === target) {
      throw new Error(job.message || "The download failed.");
    }
    if (this.#pullFor !== target) {
      const answer = await this.#awaited(source.pull(source.exactVersion(target)));
      if (answer === "unsupported") {
        this.#downloadsAhead = false;
        return true;
      }
      this.#pullFor = target;
      this.#isPulled = false;
      this.#state = "downloading";
      log(`Velmora ${target} is out: downloading it.`);
      return false;
    }
    if (job.state === "idle" && job.pulledAt !== null) {
      this.#isPulled = true;
      return true;
    }
    // The updater knows nothing of the download any more, so the next look asks for it again.
    if (job.state !== "pulling") this.#pullFor = undefined;
    this.#state = "downloading";
    return false;
  }

  #isQuiet(): boolean {
    this.#state = "waiting";
    if (this.#waitsForWork()) return false;
    this.#quietSince ??= this.#now();
    return this.#now() - this.#quietSince >= (this.#deps.quietMs ?? QUIET_MS);
  }

  #waitsForWork(): boolean {
    const activity = this.#deps.activity();
    const isBusy = activity.turns > 0 || activity.background > 0;
    this.#waitingFor = isBusy ? activity : null;
    if (isBusy) this.#quietSince = null;
    return isBusy;
  }

  async #install(target: string): Promise<void> {
    const { source, memory } = this.#deps;
    // Held before the last look at the work, so that nothing can start after it.
    this.#hold(true);
    if (this.#waitsForWork()) return this.#hold(false);
    this.#beginInstalling(target);
    this.#tried = { target, at: this.#now() };
    // Without the file, the next start only forgets that it was tried.
    await memory.save(this.#tried).catch(() => {});
    await source.install(this.#isPulled, source.exactVersion(target));
  }

  #beginInstalling(version: string | undefined): void {
    const { log, announce } = this.#deps;
    this.#hold(true);
    this.#state = "installing";
    this.#installingSince = this.#now();
    const what = version === undefined ? "an update" : `Velmora ${version}`;
    log(`Installing ${what}: the server restarts in a moment.`);
    announce({ installing: true, version: version ?? null });
  }

  /** Nothing is held any more, and clients that were told of an installation learn it. */
  #endInstalling(): void {
    this.#hold(false);
    if (this.#state !== "installing") return;
    this.#deps.announce({ installing: false, version: this.#target ?? null });
  }

  /** One that succeeds ends this process. */
  async #watchInstall(): Promise<void> {
    const updater = await this.#awaited(this.#deps.source.updaterState());
    if (updater.ok && updater.job.state === "failed") {
      throw new Error(updater.job.message || "The update failed.");
    }
    const limit = this.#deps.installTimeoutMs ?? INSTALL_TIMEOUT_MS;
    if (this.#now() - this.#installingSince > limit) {
      throw new Error("The update did not restart the server.");
    }
  }

  async #fail(error: string): Promise<void> {
    const wasInstalling = this.#state === "installing";
    this.#endInstalling();
    const pause = PAUSES_MS[Math.min(this.#failures, PAUSES_MS.length - 1)] ?? 0;
    this.#failures += 1;
    this.#state = "failed";
    this.#error = error;
    this.#retryAt = this.#now() + pause;
    this.#pullFor = undefined;
    this.#isPulled = false;
    const minutes = pause / 60_000;
    this.#deps.log(`Automatic update failed: ${error}. Trying again in ${minutes} minutes.`);
    if (wasInstalling && this.#tried) await this.#forgetAttempt();
  }

  async #forgetAttempt(): Promise<void> {
    this.#tried = null;
    // A file that stays is read again, and judged anew.
    await this.#deps.memory.save(null).catch(() => {});
  }

  /** Nothing is to be done. */
  #reset(): void {
    this.#hold(false);
    this.#state = "idle";
    this.#error = null;
    this.#retryAt = null;
    this.#waitingFor = null;
    this.#quietSince = null;
    this.#target = undefined;
    this.#pullFor = undefined;
    this.#isPulled = false;
    this.#failures = 0;
  }

  #hold(isHeld: boolean): void {
    if (this.#isHolding === isHeld) return;
    this.#isHolding = isHeld;
    this.#deps.hold(isHeld);
  }

  #now(): number {
    return this.#deps.clock.now();
  }
}
