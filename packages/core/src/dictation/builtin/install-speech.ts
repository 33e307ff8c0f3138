/*
 * Brings the speech runtime and the model files into one folder, and tells whether they are there.
 * install() works from what is on disk: it fetches the runtime if its native module is absent,
 * then each model file whose size is wrong, and writes the marker at the end. installed() wants
 * both a marker for the same release and model and the right files, so an interrupted attempt
 * counts as not installed and the next one picks up from it. Both take their paths from
 * installPaths().
 */
import { mkdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { download } from "./download.ts";
import { isSupported, type SpeechDownloads, speechDownloadBytes } from "./speech-downloads.ts";
import { untarPackage } from "./untar-package.ts";

/** Where the built-in dictation is kept, and for which computer. */
export interface SpeechPlace {
  readonly dir: string;
  readonly platform: string;
  readonly downloads: SpeechDownloads;
}

export interface SpeechPaths {
  readonly runtime: string;
  readonly model: string;
}

export interface InstallOptions {
  readonly fetch: typeof fetch;
  readonly signal?: AbortSignal;
  readonly onProgress: (progress: { readonly received: number; readonly total: number }) => void;
}

/** Written last: with it, everything is there. */
const MARKER = "ready.json";
const Marker = z.object({ runtime: z.string(), model: z.string() });

export function installPaths({ dir, platform, downloads }: SpeechPlace): SpeechPaths {
  return {
    runtime: join(dir, `runtime-${downloads.runtime.version}-${platform}`),
    model: join(dir, downloads.model.id),
  };
}

export async function installed(place: SpeechPlace): Promise<boolean> {
  const { runtime, model } = place.downloads;
  const paths = installPaths(place);
  try {
    const marker = Marker.parse(JSON.parse(await readFile(join(place.dir, MARKER), "utf8")));
    // "1-trial" fits version "1" on platform "trial"; a new version or model makes the old marker
    // worthless.
    if (marker.runtime !== releaseOf(place) || marker.model !== model.id) return false;
  } catch {
    // Nothing was installed, or not to its end.
    return false;
  }
  const sizes = await Promise.all([
    sizeOf(join(paths.runtime, runtime.nativeModule)),
    ...model.files.map(({ name }) => sizeOf(join(paths.model, name))),
  ]);
  // Promise.all keeps the order, so fileSizes[at] belongs to model.files[at]. Of the native module
  // just its presence counts, as no size is known for it.
  const [runtimeSize, ...fileSizes] = sizes;
  return runtimeSize !== null && model.files.every(({ bytes }, at) => fileSizes[at] === bytes);
}

/** Downloads what is missing. What an earlier attempt completed stays. */
export async function install(place: SpeechPlace, options: InstallOptions): Promise<SpeechPaths> {
  const { downloads, platform, dir } = place;
  if (!isSupported(downloads, platform)) throw new Error(unsupported(platform));
  const paths = installPaths(place);
  // Also makes place.dir, where the runtime's archive is going to be written.
  await mkdir(paths.model, { recursive: true });

  const { onProgress, ...request } = options;
  const total = speechDownloadBytes(downloads, platform);
  const archiveBytes = downloads.runtime.archives[platform]?.bytes ?? 0;
  let received = 0;
  const reached = (bytes: number) => {
    received = bytes;
    onProgress({ received, total });
  };

  if ((await sizeOf(join(paths.runtime, downloads.runtime.nativeModule))) === null) {
    // Held at the archive's stated size, since the download may bring more than that: 1,500 bytes
    // against a stated 1,000 count as 1,000. Otherwise progress would fall back at the next step.
    const onBytes = (count: number) => reached(Math.min(received + count, archiveBytes));
    await installRuntime(place, { ...request, onBytes });
  }
  reached(archiveBytes);
  for (const { name, bytes, sha256 } of downloads.model.files) {
    const file = join(paths.model, name);
    // Size alone decides here; the digest was checked when the file was downloaded.
    if ((await sizeOf(file)) === bytes) {
      reached(received + bytes);
      continue;
    }
    const expected = { algorithm: "sha256", digest: sha256, encoding: "hex", bytes } as const;
    const onBytes = (count: number) => reached(received + count);
    await download(downloads.model.url + name, file, expected, { ...request, onBytes });
  }
  const marker = { runtime: releaseOf(place), model: downloads.model.id, at: Date.now() };
  await writeFile(join(dir, MARKER), JSON.stringify(marker));
  return paths;
}

/** The next installation gets the runtime anew, and keeps the model. */
export async function forgetRuntime(place: SpeechPlace): Promise<void> {
  // The marker goes first, so that a stop between the two steps leaves nothing that claims to be
  // complete.
  await rm(join(place.dir, MARKER), { force: true });
  await rm(installPaths(place).runtime, { recursive: true, force: true });
}

export const unsupported = (platform: string) =>
  `Velmora’s speech model doesn’t run on ${platform}.`;

async function installRuntime(
  place: SpeechPlace,
  options: Parameters<typeof download>[3],
): Promise<void> {
  const { dir, platform, downloads } = place;
  const { nativeModule, archives } = downloads.runtime;
  const { url = "", integrity = "" } = archives[platform] ?? {};
  const archive = join(dir, `runtime-${platform}.tgz`);
  // The digest is compared as bare Base64, so "sha512-abc" becomes "abc".
  const digest = integrity.replace(/^sha512-/, "");
  await download(url, archive, { algorithm: "sha512", digest, encoding: "base64" }, options);
  const files = await untarPackage(await readFile(archive));
  if (!files.some(({ name }) => name === nativeModule)) {
    throw new Error(`The speech engine’s package has no ${nativeModule}.`);
  }
  const { runtime } = installPaths(place);
  // Unpacked aside and renamed when complete, because install() takes a native module in the final
  // folder as proof of a whole runtime.
  const staging = `${runtime}.part`;
  await rm(staging, { recursive: true, force: true });
  await mkdir(staging);
  for (const { name, bytes } of files) {
    await writeFile(join(staging, name), bytes, { mode: 0o755 });
  }
  // A rename can't replace a folder that has files in it.
  await rm(runtime, { recursive: true, force: true });
  await rename(staging, runtime);
  await rm(archive);
}

function releaseOf({ downloads, platform }: SpeechPlace): string {
  return `${downloads.runtime.version}-${platform}`;
}

/** Null for a file that isn't there. */
async function sizeOf(file: string): Promise<number | null> {
  try {
    return (await stat(file)).size;
  } catch {
    return null;
  }
}
