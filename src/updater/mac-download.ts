import { mkdir, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import type { BundleSwap } from "./bundle-swap.ts";
import { downloadFile } from "./download-file.ts";
import type { UpdateFetch } from "./signature-gate.ts";
import type { Feed, FeedFile } from "./update-feed.ts";

/** A file of a version that may be downloaded, since its signature was checked. */
export interface MacDownload {
  readonly version: string;
  readonly feed: Feed;
  readonly file: FeedFile;
  readonly fetch: UpdateFetch;
  readonly onPercent: (percent: number) => void;
}

/** Where one version is unpacked. */
export const stagedFolder = (swap: BundleSwap, version: string) => join(swap.staging, version);

/**
 * Fetches a new version's archive and unpacks it. Answers where the new app is. `readyVersion` tells
 * which other version waits in the staging folder to be installed: it stays, whatever happens.
 */
export async function stageUpdate(
  swap: BundleSwap,
  { version, feed, file, fetch, onPercent }: MacDownload,
  readyVersion: () => string | null,
): Promise<string> {
  const archive = join(swap.staging, file.name);
  const folder = stagedFolder(swap, version);
  try {
    if (!readyVersion()) await swap.remove(swap.staging);
    await mkdir(swap.staging, { recursive: true });
    await downloadFile(fetch, feed, file, archive, onPercent);
    const bundle = await swap.unpack(archive, folder);
    await swap.remove(archive).catch(() => {});
    return bundle;
  } catch (error) {
    await rm(archive, { force: true }).catch(() => {});
    await swap.remove(readyVersion() ? folder : swap.staging).catch(() => {});
    throw error;
  }
}

/** Saves a new version's disk image, of which nothing stays when that fails. Answers where it is. */
export async function saveDiskImage(
  downloads: string,
  { feed, file, fetch, onPercent }: MacDownload,
): Promise<string> {
  const target = join(downloads, file.name);
  const partial = `${target}.download`;
  try {
    await downloadFile(fetch, feed, file, partial, onPercent);
    await rename(partial, target);
    return target;
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {});
    throw error;
  }
}
