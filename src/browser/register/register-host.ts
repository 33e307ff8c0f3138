/*
 * Writes a launcher script into the app's configuration folder and then tells each browser about
 * it, by a manifest in the browser's folder or, on Windows, by a registry key. The launcher comes
 * first because the manifests name its path. A failure there ends the whole registration, while a
 * failure with one browser is logged and the next one still gets its turn. Running it again
 * overwrites what is there.
 */
import { existsSync } from "node:fs";
import { chmod, mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { messageOf } from "@velmora/core/message-of";
import type { RunProgram } from "../../runtime/run-program.ts";
import { type BrowserHome, browserHomes } from "./browser-homes.ts";
import {
  BROWSER_HOST_NAME,
  type BrowserKind,
  type HostStart,
  hostManifest,
  hostScript,
} from "./host-files.ts";

export interface Registration extends HostStart {
  readonly platform: string;
  readonly configDir: string;
  readonly home: string;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly run: RunProgram;
  readonly log: (message: string) => void;
}

/** Lets the extension in each of the person's browsers start the host. What fails is logged. */
export async function registerHost(registration: Registration): Promise<void> {
  const { platform, configDir, home, env, run, log } = registration;
  const folder = join(configDir, "browser");
  const launcher = join(folder, `velmora-browser-host${platform === "win32" ? ".cmd" : ""}`);
  const homes = browserHomes(platform, home, env);
  const failed = (what: string) => (error: unknown) =>
    log(`Velmora browser extension: couldn't ${what}: ${messageOf(error)}`);
  try {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await writeFile(launcher, hostScript(platform, registration));
    // The browser starts this file itself, so it must be executable, which `writeFile` doesn't
    // make it by default.
    await chmod(launcher, 0o700);
    const isWindows = platform === "win32";
    // On Windows both manifests are written at this point, before a key can name them; if that
    // fails, no browser is registered.
    const register = isWindows
      ? await inRegistry(folder, launcher, run)
      : async ({ hosts, kind }: BrowserHome) => {
          await mkdir(hosts, { recursive: true });
          await writeFile(join(hosts, `${BROWSER_HOST_NAME}.json`), hostManifest(launcher, kind));
        };
    // The Windows entries carry no paths to look for, so `installed` would filter them all out.
    for (const browser of isWindows ? homes : installed(homes, platform)) {
      await register(browser).catch(failed(`register with ${browser.name}`));
    }
  } catch (error) {
    failed(`write ${folder}`)(error);
  }
}

function installed(homes: readonly BrowserHome[], platform: string): readonly BrowserHome[] {
  // An entry with no paths in `seenAt` never counts as found.
  const found = homes.filter(({ seenAt }) => seenAt.some((path) => existsSync(path)));
  const has = (name: string) => found.some((browser) => browser.name === name);
  // On macOS, Brave looks where Chrome does.
  const needsChrome = platform === "darwin" && has("Brave") && !has("Google Chrome");
  // Chrome's entry is added only when it wasn't found itself, so its manifest isn't written twice.
  return needsChrome ? [...found, ...homes.filter(({ name }) => name === "Google Chrome")] : found;
}

/** On Windows the manifests stay in our folder, and each browser's registry key names one. */
async function inRegistry(folder: string, launcher: string, run: RunProgram) {
  // The two kinds name their permitted extensions in different fields, so they can't share a file.
  // The Chromium browsers all point at the same one.
  const manifests: Readonly<Record<BrowserKind, string>> = {
    chromium: join(folder, `${BROWSER_HOST_NAME}.json`),
    firefox: join(folder, `${BROWSER_HOST_NAME}.firefox.json`),
  };
  for (const kind of ["chromium", "firefox"] as const) {
    await writeFile(manifests[kind], hostManifest(launcher, kind));
  }
  return async ({ hosts, kind }: BrowserHome) => {
    const key = `${hosts}\\${BROWSER_HOST_NAME}`;
    // "/ve" sets the key's default value, where browsers look for the path, and "/f" overwrites an
    // older one without a prompt that nobody would answer.
    const args = ["add", key, "/ve", "/t", "REG_SZ", "/d", manifests[kind], "/f"];
    const { code, stderr } = await run("reg", args);
    // `run` hands back a failing exit code as a value, so it has to be thrown here to reach the
    // log. Trimming drops the line break that `reg` ends with.
    if (code !== 0) throw new Error(stderr.trim());
  };
}
