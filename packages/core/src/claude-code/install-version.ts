import { createHash } from "node:crypto";
import { chmod, mkdir, open, readFile, rename, rm, writeFile } from "node:fs/promises";
import { isAbsolute, join, relative } from "node:path";
import { SERVICES } from "@velmora/protocol/build";
import { num, parseJson, rec, str } from "../loose-values.ts";
import { isRegularFile, versionFolders } from "./installed-versions.ts";

const REGISTRY = SERVICES.npm.api;

/** It becomes the name of a folder, so nothing but a version will do. */
const VERSION = /^\d+\.\d+\.\d+(?:[-+][a-z\d]+(?:[.-][a-z\d]+)*)*$/i;

export interface InstallTarget {
  /** Holds one folder for each version. */
  readonly dir: string;
  readonly packageName: string;
  /** The program's file name. */
  readonly exe: string;
  readonly fetch: typeof fetch;
  /** Told of the received fraction; null while the whole length isn't known. */
  readonly onProgress: (fraction: number | null) => void;
}

interface Release {
  readonly version: string;
  readonly tarball: string;
  readonly integrity: string;
}

/** Puts the newest published version in place of all others, unless it is there already. */
export async function installNewestVersion(target: InstallTarget): Promise<void> {
  const { dir, exe } = target;
  const release = await latestRelease(target);
  const { version } = release;
  if (await isRegularFile(dir, version, exe)) return;
  if (!release.tarball.startsWith(`${REGISTRY}/`)) {
    throw new Error("The download address is not on the npm registry.");
  }
  const work = join(dir, `.download-${process.pid}-${Date.now()}`);
  try {
    await mkdir(work, { recursive: true });
    await downloadInto(work, release, target);
    await rm(join(dir, version), { recursive: true, force: true });
    await rename(work, join(dir, version));
  } finally {
    await rm(work, { recursive: true, force: true }).catch(() => {});
  }
  for (const other of await versionFolders(dir)) {
    // A program that still runs can't be removed everywhere; the next install tries again.
    if (other !== version) await rm(join(dir, other), { recursive: true }).catch(() => {});
  }
}

async function latestRelease({ packageName, fetch }: InstallTarget): Promise<Release> {
  const response = await fetch(`${REGISTRY}/${packageName.replace("/", "%2f")}/latest`, {
    headers: { accept: "application/json" },
  });
  if (!response.ok) {
    throw new Error(`The npm registry answered ${response.status} for ${packageName}.`);
  }
  const answer = rec(parseJson(await response.text()));
  const version = str(answer.version) ?? "";
  const tarball = str(rec(answer.dist).tarball);
  const integrity = str(rec(answer.dist).integrity);
  if (!VERSION.test(version) || !tarball || !integrity?.startsWith("sha512-")) {
    throw new Error(`The npm registry's answer for ${packageName} is incomplete.`);
  }
  return { version, tarball, integrity };
}

async function downloadInto(work: string, release: Release, target: InstallTarget): Promise<void> {
  const { exe, packageName } = target;
  const { version, integrity } = release;
  const archive = join(work, "package.tgz");
  if ((await download(release.tarball, archive, target)) !== integrity) {
    throw new Error("The download does not match the checksum the npm registry gives for it.");
  }
  // Loaded only now: hardly any start of the backend needs it.
  const { extract } = await import("tar");
  await extract({
    file: archive,
    cwd: work,
    strip: 1,
    // Else it goes on without a file that can't be written.
    strict: true,
    // A link could lead out of the folder, and no published package holds any.
    filter: (_, entry) => !("type" in entry && entry.type.endsWith("Link")),
  });
  await rm(archive);

  const program = await find(work, exe);
  if (!program) throw new Error("The package holds no claude program.");
  if (program !== exe) await rename(join(work, program), join(work, exe));
  await chmod(join(work, exe), 0o755);
  const record = {
    package: packageName,
    version,
    integrity,
    installedAt: new Date().toISOString(),
  };
  await writeFile(join(work, "velmora-install.json"), JSON.stringify(record));
}

/** Answers the digest of what was received, as the registry writes it. */
async function download(
  url: string,
  path: string,
  { fetch, onProgress }: InstallTarget,
): Promise<string> {
  const response = await fetch(url);
  if (!response.ok || !response.body) {
    throw new Error(`The download answered ${response.status}.`);
  }
  const length = num(Number(response.headers.get("content-length"))) ?? 0;
  let received = 0;
  const report = () => onProgress(length > 0 ? Math.min(1, received / length) : null);
  report();
  const hash = createHash("sha512");
  const file = await open(path, "w");
  try {
    for await (const chunk of response.body) {
      hash.update(chunk);
      await file.writeFile(chunk);
      received += chunk.length;
      report();
    }
  } finally {
    await file.close();
  }
  return `sha512-${hash.digest("base64")}`;
}

/** Where in an unpacked package the program is. */
async function find(work: string, exe: string): Promise<string | undefined> {
  const usual = [exe, join("bin", exe), "claude", join("bin", "claude.exe")];
  for (const path of [...usual, await namedProgram(work)]) {
    if (path && (await isRegularFile(work, path))) return path;
  }
  return undefined;
}

/** The program that the package itself names, when it lies within the package. */
async function namedProgram(work: string): Promise<string | undefined> {
  const manifest = await readFile(join(work, "package.json"), "utf8").catch(() => "");
  const { bin } = rec(parseJson(manifest));
  const named = str(bin) ?? str(rec(bin).claude);
  if (!named) return undefined;
  const path = relative(work, join(work, named));
  return path.startsWith("..") || isAbsolute(path) ? undefined : path;
}
