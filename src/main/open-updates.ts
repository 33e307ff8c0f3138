/*
 * Puts the update service together from the saved settings, the app's paths and the environment,
 * then has it check at a fixed interval. The saved settings and, for a packaged Mac app, the
 * bundle swap are awaited first, so the timer starts only once the service is complete. The
 * updater and the clock can be passed in; without an updater, one that does nothing is used.
 */
import { type Clock, systemClock } from "@velmora/core/clock";
import { APP } from "@velmora/protocol/app";
import type { UpdateStatus } from "@velmora/protocol/desktop-updates";
import type { AppPaths } from "../runtime/app-paths.ts";
import type { SystemApps } from "../runtime/system-apps.ts";
import { type AppUpdater, inertUpdater } from "../updater/app-updater.ts";
import { createBundleSwap } from "../updater/bundle-swap.ts";
import { UpdateService } from "../updater/update-service.ts";
import type { UserData } from "./user-data/user-data.ts";

/**
 * 5 × 60,000 is 300,000 milliseconds, which is five minutes.
 */
const CHECK_EVERY_MS = 5 * 60_000;

/** The app's updates, as the person set them. `setServer` then tells where they come from. */
export async function openUpdates(needs: {
  readonly userData: UserData;
  readonly paths: AppPaths;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly apps: Pick<SystemApps, "reveal">;
  readonly onStatus: (status: UpdateStatus) => void;
  readonly quit: () => void;
  readonly updater?: AppUpdater;
  readonly clock?: Pick<Clock, "now" | "every">;
}): Promise<UpdateService> {
  const { userData, paths, env, apps, onStatus, quit } = needs;
  // The default is worked out only when no updater was passed, so the warning in `loadUpdater`
  // appears only then.
  const { updater = loadUpdater(), clock = systemClock } = needs;
  // Both have to hold for a swap to be made; in all other cases the service gets null for it.
  const isMacApp = process.platform === "darwin" && paths.isPackaged;
  // The saved settings are spread first, so a field written out below wins over a saved one of the
  // same name.
  const updates = new UpdateService({
    ...(await userData.updateSettings()),
    updater,
    platform: process.platform,
    arch: process.arch,
    version: APP.version,
    save: (change) => userData.saveUpdateSettings(change),
    fetch,
    now: clock.now,
    downloads: paths.downloads,
    // The service isn't told when the file manager fails: this returns at once and a failure ends
    // as a warning.
    reveal: (path) => {
      apps.reveal(path).catch((error) => console.warn("The file manager didn’t open:", error));
    },
    onStatus,
    publicFeed: publicFeedOf(env.VELMORA_UPDATE_FEED),
    publicKey: APP.updatePublicKey,
    swap: isMacApp ? await createBundleSwap(paths.executable, userData.updateStaging) : null,
    quit,
  });
  // `void` marks that the timer doesn't wait for a check to end.
  clock.every(CHECK_EVERY_MS, () => void updates.checkAutomatically());
  return updates;
}

/** A copy that runs from its sources was installed by nobody, so nothing can replace it. */
function loadUpdater(): AppUpdater {
  console.warn("Updates are unavailable:", "this copy runs from its sources.");
  return inertUpdater();
}

/**
 * "off" gives null, meaning no public feed. Both undefined and an empty setting fall back to the
 * app's own feed, which is why this uses `||` and not `??`. Slashes at the end are cut from
 * either, so "feed/stable//" becomes "feed/stable" and a path can be added with a single slash.
 */
export function publicFeedOf(setting: string | undefined): string | null {
  return setting === "off" ? null : (setting || APP.updateFeed).replace(/\/+$/, "");
}
