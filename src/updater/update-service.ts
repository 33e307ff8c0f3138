/*
 * Turns the updater's events into one state that the app shows, and decides what may be fetched
 * and installed. A check asks the updater, whose "available" event leads to a signature check and
 * then to a download, by the updater itself or, on macOS, by this code. `#fetching` lets one fetch
 * run at a time, `#ready` holds what waits to be installed, and `#swapping` stops new work once
 * the app's replacement is arranged. The channel and server may change during a fetch, so a
 * version is judged again when it arrives. `setServer` must be called before the first check, as
 * the updater gets its feed there.
 */
import { messageOf } from "@velmora/core/message-of";
import { APP } from "@velmora/protocol/app";
import type { UpdateState, UpdateStatus } from "@velmora/protocol/desktop-updates";
import type { UpdateChannel } from "@velmora/protocol/server-updates";
import { compareVersions, isVersion } from "@velmora/protocol/versions";
import type { UpdateInfo, UpdaterEvent, UpdaterFailure } from "./app-updater.ts";
import type { BundleSwap } from "./bundle-swap.ts";
import { type MacDownload, saveDiskImage, stagedFolder, stageUpdate } from "./mac-download.ts";
import { signatureRefusal } from "./signature-gate.ts";
import {
  type Feed,
  type FeedFile,
  fileForMac,
  fileInFeed,
  publicFeed,
  serverFeed,
  type UpdateServer,
} from "./update-feed.ts";
import type { UpdateOptions } from "./update-options.ts";

/**
 * Shown while there is neither a server with a sign-in nor a public feed.
 */
export const NO_FEED =
  "This copy has no update source, so it can’t check for new versions. Get them from the Releases page.";
/**
 * Shown when the updater's own `check()` resolves to false.
 */
export const INACTIVE = `This copy of ${APP.name} can’t update itself. Install it from the releases page to get updates.`;

/**
 * Keeps the app current: finds newer versions, fetches those that the publisher signed, and installs
 * them when the person restarts or quits. What fails is told by the status alone.
 */
export class UpdateService {
  readonly #options: UpdateOptions;
  #state: UpdateState = { kind: "unsupported", reason: NO_FEED };
  /**
   * Set when a check finds nothing newer. One that finds a version or fails leaves the old time.
   */
  #checkedAt: number | null = null;
  #channel: UpdateChannel;
  #automatic: boolean;
  #server: UpdateServer | null = null;
  /** This server has no updates for this computer, so they come from the public feed. */
  #serverOffersNone = false;
  /**
   * The last version found that was worth offering. `download` takes the disk image from it.
   */
  #found: UpdateInfo | null = null;
  /** What waits to be installed; on macOS with its unpacked app. */
  #ready: { readonly version: string; readonly bundle?: string } | null = null;
  /** The version whose files are being fetched. */
  #fetching: string | null = null;
  /** On macOS: the new app takes the old one's place as soon as this process has ended. */
  #swapping = false;

  /**
   * Only sets the updater up and listens to it; no feed is set and nothing is checked yet.
   */
  constructor(options: UpdateOptions) {
    this.#options = options;
    this.#channel = options.channel;
    this.#automatic = options.automatic;
    const { updater } = options;
    // Otherwise the updater could fetch a version before its signature is checked.
    updater.automaticDownload = false;
    // On macOS this class replaces the app by itself, through the swap.
    updater.installOnQuit = !this.#onMac;
    updater.differentialDownload = false;
    updater.onEvent((event) => this.#heard(event));
  }

  status(): UpdateStatus {
    return {
      version: this.#options.version,
      channel: this.#channel,
      automatic: this.#automatic,
      state: this.#state,
      checkedAt: this.#checkedAt,
    };
  }

  async check(): Promise<void> {
    if (!this.#feed || this.#fetching !== null || this.#swapping) return;
    // `#fetching` is cleared when the updater's `download()` returns, which may be before its
    // "downloaded" event. Until that comes, the state alone tells that a version is on its way.
    if (this.#state.kind === "downloading") return;
    // A check that fails tells so in an event.
    const canUpdate = await this.#options.updater.check().catch(() => true);
    if (!canUpdate) this.#become({ kind: "unsupported", reason: INACTIVE });
  }

  async checkAutomatically(): Promise<void> {
    if (this.#automatic) await this.check();
  }

  async setAutomatic(automatic: boolean): Promise<void> {
    // Takes effect before it is saved, and stays in effect for this run if saving fails.
    this.#automatic = automatic;
    await this.#save({ automatic });
    this.#report();
  }

  /** Follows the person's server, or none when the app runs on this computer's own backend. */
  setServer(server: UpdateServer | null): void {
    this.#server = server;
    // What an earlier server lacked says nothing about this one, so it is asked afresh.
    this.#serverOffersNone = false;
    if (!this.#feed) {
      this.#become({ kind: "unsupported", reason: NO_FEED });
      return;
    }
    this.#followFeed();
    // Other states don't depend on having a feed and stay. If a version was waiting all along, it
    // shows as "downloaded" again.
    if (this.#state.kind === "unsupported") this.#standBack();
  }

  /**
   * The order matters: the updater gets the new feed and versions foreign to the channel are
   * dropped before the new check. If a fetch is running, that check returns at once, and the
   * arriving version is held against the new channel at its end.
   */
  async setChannel(channel: UpdateChannel): Promise<void> {
    this.#channel = channel;
    this.#followFeed();
    this.#dropForeignVersions();
    await this.#save({ channel });
    this.#report();
    await this.check();
  }

  /** Saves the disk image of a version that this copy can't install itself. */
  async download(): Promise<void> {
    // Both are read once, so a change of channel or server during the fetch can't mix two feeds.
    const [feed, update] = [this.#feed, this.#found];
    if (!this.#onMac || this.#state.kind !== "available" || this.#fetching !== null) return;
    if (!feed || !update) return;
    const file = fileForMac(feed, update, ".dmg", this.#options.arch);
    if (!file) {
      return this.#failed(`${APP.name} ${update.version} has no disk image for this Mac.`);
    }
    await this.#fetch(update.version, feed, [file], async () => {
      const { downloads, reveal } = this.#options;
      const path = await saveDiskImage(downloads, this.#macDownload(update.version, feed, file));
      this.#become({ kind: "saved", version: update.version });
      reveal(path);
    });
  }

  /** Installs what is downloaded, and restarts. */
  install(): void {
    // While a newer version is being downloaded this does nothing, even if an older one waits.
    if (this.#state.kind !== "downloaded") return;
    if (!this.#onMac) this.#options.updater.install();
    else if (this.#swapAfterQuit(true)) this.#options.quit();
  }

  /** For when the app is about to quit. Elsewhere than on macOS the updater installs by itself. */
  installOnQuit(): void {
    // Goes by what waits and not by the state: if 1.2.0 is still downloading, the waiting 1.1.0 is
    // put in place. The app is not opened again.
    if (this.#onMac) this.#swapAfterQuit(false);
  }

  get #onMac(): boolean {
    return this.#options.platform === "darwin";
  }

  /**
   * Worked out anew at each use from the server, the channel and `#serverOffersNone`. A server
   * without a token counts as none.
   */
  get #feed(): Feed | null {
    const { publicFeed: base } = this.#options;
    if (this.#server?.token && !this.#serverOffersNone) {
      return serverFeed(this.#server.url, this.#server.token, this.#channel);
    }
    return base === null ? null : publicFeed(base, this.#channel);
  }

  /**
   * The updater isn't told of changes by itself, so this must follow each change of the server,
   * the channel or `#serverOffersNone`.
   */
  #followFeed(): void {
    const feed = this.#feed;
    if (feed) this.#options.updater.setFeed(feed.base, feed.headers);
  }

  #heard(event: UpdaterEvent): void {
    switch (event.kind) {
      case "checking":
        // A version that waits stays on show while a check runs, so the person can still install
        // it.
        if (!this.#ready) this.#become({ kind: "checking" });
        break;
      case "nothing newer":
        this.#nothingNewer();
        break;
      case "available":
        void this.#versionFound(event.update);
        break;
      case "progress":
        // The event names no version, so it is taken from the fetch under way, or else from what
        // was found last.
        this.#downloading(this.#fetching ?? this.#found?.version ?? "", event.percent);
        break;
      case "downloaded":
        this.#downloaded(event.version);
        break;
      case "failed":
        this.#updaterFailed(event.failure);
    }
  }

  #nothingNewer(): void {
    this.#checkedAt = this.#options.now();
    if (this.#ready) this.#report();
    else this.#become({ kind: "idle" });
  }

  async #versionFound(update: UpdateInfo): Promise<void> {
    const { version } = update;
    // What is found during a fetch is dropped; a later check can find it again.
    if (this.#fetching !== null || this.#swapping) return;
    // It names a folder later on, and the feed is only trusted as far as its signatures go.
    if (!isVersion(version)) return this.#failed("The update source names no proper version.");
    // If 1.1.0 waits, finding 1.1.0 or 1.0.9 changes nothing, while 1.2.0 is fetched. The state
    // needs no change either, as "checking" wasn't shown.
    if (this.#ready && compareVersions(version, this.#ready.version) <= 0) return;
    this.#found = update;
    const { swap } = this.#options;
    // A Mac app with no place to swap into can only offer the version; the fetch then waits for
    // `download`.
    const manual = this.#onMac && !swap?.target;
    if (!this.#ready) this.#become({ kind: "available", version, ...(manual && { manual }) });
    const feed = this.#feed;
    if (manual || !feed) return;
    if (this.#onMac && swap) await this.#stage(swap, update, feed);
    else await this.#downloadByUpdater(update, feed);
  }

  async #downloadByUpdater({ version, files }: UpdateInfo, feed: Feed): Promise<void> {
    const { updater } = this.#options;
    // Set before the first `await`, so that no other fetch can start in between.
    this.#fetching = version;
    try {
      const inFeed = files.map((file) => fileInFeed(feed, file));
      const refusal = await signatureRefusal(version, feed, inFeed, this.#options);
      if (refusal !== null) return this.#failed(refusal);
      this.#downloading(version, 0);
      await updater.download();
    } catch (error) {
      // Otherwise an event has told it already.
      if (this.#state.kind !== "downloading") return;
      this.#ready = null;
      this.#become({ kind: "error", message: describe({ message: messageOf(error) }) });
    } finally {
      this.#fetching = null;
    }
  }

  /** The updater has fetched a version, which it installs when the app quits. */
  #downloaded(version: string): void {
    // The channel may have changed during the download. If 2.1.0-beta.1 arrives after a change to
    // stable, it is neither offered nor installed on quitting.
    const belongs = this.#belongs(version);
    this.#options.updater.installOnQuit = belongs;
    if (belongs) this.#ready = { version };
    this.#standBack();
  }

  async #stage(swap: BundleSwap, update: UpdateInfo, feed: Feed): Promise<void> {
    const { version } = update;
    const file = fileForMac(feed, update, ".zip", this.#options.arch);
    if (!file) return this.#failed(`${APP.name} ${version} has no update for this Mac.`);
    await this.#fetch(version, feed, [file], async () => {
      const download = this.#macDownload(version, feed, file);
      // The waiting version is passed as a function, so that it is read at the time it is needed
      // and not when the fetch begins.
      const bundle = await stageUpdate(swap, download, () => this.#ready?.version ?? null);
      // The person has quit during the fetch, and the older bundle is about to take the app's
      // place. Going on would remove its folder.
      if (this.#swapping) return;
      if (!this.#belongs(version)) {
        this.#standBack();
        return await swap.remove(stagedFolder(swap, version)).catch(() => {});
      }
      // The new version takes over before the old folder is removed, so `#ready` doesn't name a
      // folder that is already gone. If the removal fails, only a leftover remains.
      const before = this.#ready;
      this.#ready = { version, bundle };
      this.#become({ kind: "downloaded", version });
      if (before) await swap.remove(stagedFolder(swap, before.version)).catch(() => {});
    });
  }

  /** Fetches files on macOS, once their signatures are checked. */
  async #fetch(
    version: string,
    feed: Feed,
    files: readonly FeedFile[],
    work: () => Promise<void>,
  ): Promise<void> {
    // Set before anything is awaited, which is what makes a second `download()` return early.
    this.#fetching = version;
    try {
      const refusal = await signatureRefusal(version, feed, files, this.#options);
      if (refusal !== null) return this.#failed(refusal);
      this.#downloading(version, 0);
      await work();
    } catch (error) {
      // The error's own text goes in the middle, as in "Couldn’t download Velmora 1.1.0: the file
      // is damaged."
      this.#failed(`Couldn’t download ${APP.name} ${version}: ${messageOf(error)}.`);
    } finally {
      this.#fetching = null;
    }
  }

  #macDownload(version: string, feed: Feed, file: FeedFile): MacDownload {
    const onPercent = (percent: number) => this.#downloading(version, percent);
    return { version, feed, file, fetch: this.#options.fetch, onPercent };
  }

  /**
   * True only for the call that arranges the swap. It can't be undone: `#swapping` stays set until
   * the process ends, and checks return at once from then on.
   */
  #swapAfterQuit(reopen: boolean): boolean {
    const { swap } = this.#options;
    const bundle = this.#ready?.bundle;
    if (!bundle || !swap?.target || this.#swapping) return false;
    this.#swapping = true;
    swap.replaceAfterQuit(bundle, swap.target, reopen);
    return true;
  }

  #updaterFailed(failure: UpdaterFailure): void {
    const feed = this.#feed;
    const offersNone = failure.noChannelFile === true || failure.status === 404;
    // This can't go round in circles: once `#serverOffersNone` is set, `#feed` gives the public
    // feed, so a second 404 ends up below.
    if (offersNone && feed?.ofServer && this.#options.publicFeed !== null) {
      this.#serverOffersNone = true;
      this.#followFeed();
      if (!this.#ready) this.#become({ kind: "idle" });
      void this.check();
      return;
    }
    // Elsewhere than on macOS a failure during a fetch gives up the earlier version too, and the
    // error is shown. On macOS that version has its own folder and stays.
    if (this.#fetching !== null && !this.#onMac) this.#ready = null;
    if (this.#ready) return;
    // A public feed without a file for this computer counts as having nothing newer, not as an
    // error.
    if (offersNone && feed && !feed.ofServer) this.#nothingNewer();
    else this.#become({ kind: "error", message: describe(failure) });
  }

  /** Stable takes no pre-releases. */
  #belongs(version: string): boolean {
    // The hyphen tells: 2.1.0-beta.1 is for beta only, 2.1.0 for both channels.
    return this.#channel === "beta" || !version.includes("-");
  }

  #dropForeignVersions(): void {
    if (this.#found && !this.#belongs(this.#found.version)) this.#found = null;
    if (this.#ready && !this.#belongs(this.#ready.version) && !this.#swapping) {
      this.#forget(this.#ready.version);
    }
    // The state is looked at separately, since a version that is only offered, or was saved as a
    // disk image, isn't in `#ready`.
    const state = this.#state;
    const isPending =
      state.kind === "available" || state.kind === "downloaded" || state.kind === "saved";
    if (isPending && !this.#belongs(state.version)) this.#standBack();
  }

  #forget(version: string): void {
    const { swap, updater } = this.#options;
    this.#ready = null;
    if (!this.#onMac) updater.installOnQuit = false;
    // A newer version may be arriving in the same folder.
    const left = swap && (this.#fetching === null ? swap.staging : stagedFolder(swap, version));
    if (left) void swap.remove(left).catch(() => {});
  }

  /**
   * A failure is not shown while an older version waits, as that one can still be installed.
   */
  #failed(message: string): void {
    if (this.#ready) this.#standBack();
    else this.#become({ kind: "error", message });
  }

  /** Back to what waits to be installed, if anything does. */
  #standBack(): void {
    const { version } = this.#ready ?? {};
    this.#become(version === undefined ? { kind: "idle" } : { kind: "downloaded", version });
  }

  #downloading(version: string, exactPercent: number): void {
    // Whole percents keep the reports few: after 10.2, 10.9 tells nothing and 11 does. A lower
    // value for the same version is ignored; another version starts anew.
    const percent = Math.floor(exactPercent);
    const state = this.#state;
    const isKnown = state.kind === "downloading" && state.version === version;
    if (!isKnown || percent > state.percent)
      this.#become({ kind: "downloading", percent, version });
  }

  #become(state: UpdateState): void {
    // No other method sets the state, so each change is reported.
    this.#state = state;
    this.#report();
  }

  #report(): void {
    this.#options.onStatus(this.status());
  }

  async #save(change: { channel?: UpdateChannel; automatic?: boolean }): Promise<void> {
    await this.#options.save(change).catch((error: unknown) => {
      console.warn("The update settings could not be saved:", messageOf(error));
    });
  }
}

/** Why the updater failed, for the person. */
function describe({ message, noChannelFile, status }: UpdaterFailure): string {
  // Comes first, as a missing channel file says more than the status that came with it.
  if (noChannelFile) {
    return "The server doesn’t offer updates for this computer yet. Its admin sets them up with VELMORA_UPDATES_REPO.";
  }
  if (status === 401) return "The server didn’t accept your sign-in. Sign in again to get updates.";
  // Further lines may hold details such as headers: "Not found\nheaders" becomes "Not found".
  return message.split("\n", 1)[0] ?? "";
}
