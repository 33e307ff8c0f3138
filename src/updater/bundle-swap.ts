import { execFile, spawn } from "node:child_process";
import { access, constants, readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { promisify } from "node:util";

/** Replaces the app on macOS, where an app is a folder that holds all of it. */
export interface BundleSwap {
  /** The running app's folder; null when it can't be replaced where it is. */
  readonly target: string | null;
  /** Where new versions are prepared. */
  readonly staging: string;
  remove(path: string): Promise<void>;
  /** Answers where the new app is. Fails when the archive holds no app, or another one. */
  unpack(archive: string, destination: string): Promise<string>;
  /** Puts the new app in the old one's place once this process has ended. */
  replaceAfterQuit(staged: string, bundle: string, reopen: boolean): void;
}

export interface MacPrograms {
  /** Answers what the program puts out. Fails when it fails. */
  run(program: string, args: readonly string[]): Promise<string>;
  /** Starts a program that lives on when this one ends. */
  startDetached(program: string, args: readonly string[]): void;
  isWritable(path: string): Promise<boolean>;
}

export async function createBundleSwap(
  executable: string,
  staging: string,
  programs: MacPrograms = macPrograms,
): Promise<BundleSwap> {
  const { run } = programs;
  const target = await targetOf(executable, programs.isWritable);
  const remove = async (path: string) => {
    await run("/bin/rm", ["-rf", path]);
  };
  const identifierOf = async (bundle: string) => {
    const info = join(bundle, "Contents/Info.plist");
    const args = ["-extract", "CFBundleIdentifier", "raw", "-o", "-", info];
    return (await run("/usr/bin/plutil", args)).trim();
  };
  return {
    target,
    staging,
    remove,
    async unpack(archive, destination) {
      await remove(destination);
      await run("/usr/bin/ditto", ["-x", "-k", archive, destination]);
      const app = (await readdir(destination)).find((name) => name.endsWith(".app"));
      if (!app) throw new Error("the update has no app in it");
      const bundle = join(destination, app);
      if (target && (await identifierOf(bundle)) !== (await identifierOf(target))) {
        throw new Error("the update is another app");
      }
      return bundle;
    },
    replaceAfterQuit(staged, bundle, reopen) {
      const values = [String(process.pid), bundle, staged, reopen ? "1" : "0"];
      programs.startDetached("/bin/sh", ["-c", SWAP_SCRIPT, "velmora-update", ...values]);
    },
  };
}

/** The running app's folder, unless it can't be replaced there. */
export async function targetOf(
  executable: string,
  isWritable: (path: string) => Promise<boolean>,
): Promise<string | null> {
  const bundle = dirname(dirname(dirname(executable)));
  if (!bundle.endsWith(".app")) return null;
  // The system runs a fresh download from a read-only copy until its owner has moved it.
  if (bundle.includes("/AppTranslocation/")) return null;
  // A disk image.
  if (bundle.startsWith("/Volumes/")) return null;
  const writable = (await isWritable(bundle)) && (await isWritable(dirname(bundle)));
  return writable ? bundle : null;
}

/**
 * Gets the process to wait for, the app, the new app, and whether to open it then. The old app comes
 * back when the new one can't take its place, even if a part of that one has already arrived.
 */
export const SWAP_SCRIPT = `
while kill -0 "$1" 2>/dev/null; do sleep 0.3; done
backup="$2.previous"
rm -rf "$backup"
if mv "$2" "$backup"; then
  if mv "$3" "$2"; then
    xattr -cr "$2"
    rm -rf "$backup"
  else
    rm -rf "$2"
    mv "$backup" "$2"
  fi
fi
if [ "$4" = 1 ]; then open "$2"; fi
exit 0
`;

const runFile = promisify(execFile);

const macPrograms: MacPrograms = {
  run: async (program, args) => (await runFile(program, args)).stdout,
  startDetached: (program, args) => {
    spawn(program, args, { detached: true, stdio: "ignore" }).unref();
  },
  isWritable: (path) =>
    access(path, constants.W_OK).then(
      () => true,
      () => false,
    ),
};
