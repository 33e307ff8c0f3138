/*
 * Measures how long the desktop app takes from its launch to its first message, next to a browser
 * that only opens an empty page. Both run on one trial display and take turns, each ending before
 * the other begins. The app keeps its home folder and the bare browser its profile over all runs,
 * so later runs find warm caches and the smallest time of each side counts.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { chromiumPath } from "@velmora/testkit/chromium";
import { openTrialDisplay } from "@velmora/testkit/trial-display";
import { BrowserProcess } from "../src/runtime/browser/browser-process.ts";
import { lastingProfile, passingProfile } from "../src/runtime/browser/browser-profile.ts";
import type { Figure } from "./figure.ts";

const RUNS = 4;
const file = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** From the command until the person can choose where their chats are. */
async function appStart(home: string, display: string): Promise<number> {
  const begun = performance.now();
  // The variables point the app to the temporary home, away from the person's own settings. `fork`
  // demands the "ipc" entry, and the message awaited below arrives over it.
  const app = fork(file("../src/main/main.ts"), [], {
    execArgv: [
      ...["--import", file("../src/compile-cache.js")],
      ...["--import", file("start-probe.ts")],
    ],
    env: {
      ...process.env,
      HOME: home,
      XDG_CONFIG_HOME: join(home, ".config"),
      VELMORA_CONFIG_DIR: home,
      DISPLAY: display,
    },
    stdio: ["ignore", "ignore", "ignore", "ipc"],
  });
  await once(app, "message");
  const taken = performance.now() - begun;
  app.kill();
  // The next run uses the same home folder, so this app has to be gone first.
  await once(app, "exit");
  return taken;
}

/** The same browser, with nothing to show and nothing around it. */
async function bareStart(profile: ReturnType<typeof passingProfile>, display: string) {
  const page = join(profile.folder, "empty.html");
  // Written before the clock starts, and readable for other users too.
  writeFileSync(page, "<!doctype html>", { mode: 0o644 });
  const begun = performance.now();
  const browser = new BrowserProcess({
    program: chromiumPath ?? "",
    profile,
    env: { ...process.env, DISPLAY: display },
    hasDisplay: true,
    opens: pathToFileURL(page).href,
  });
  const session = browser.devtools.browser;
  const found = Promise.withResolvers<string>();
  // The listener comes before the command, which may announce the tab that is already open before
  // it answers.
  session.on("Target.attachedToTarget", ({ sessionId }) => found.resolve(sessionId));
  await session.send("Target.setAutoAttach", {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
  });
  const tab = browser.devtools.session(await found.promise);
  const expression = "document.readyState === 'complete'";
  // Asks again as soon as each answer arrives, so the end is noticed within about one round trip.
  while (!(await tab.send("Runtime.evaluate", { expression })).result.value);
  const taken = performance.now() - begun;
  await browser.close();
  return taken;
}

export const figures: readonly Figure[] = [
  {
    name: "desktop start",
    unit: "ms",
    aim: 2,
    better: "lower",
    async measure() {
      // Awaited before the first run, so that whatever the import does stays out of the times.
      await import("../ui/build/build.ts");
      const display = await openTrialDisplay();
      const home = mkdtempSync(join(tmpdir(), "velmora-bench-"));
      const profile = passingProfile();
      const [ours, bare]: [number[], number[]] = [[], []];
      // The first of the runs fills the caches.
      for (let run = 0; run < RUNS; run++) {
        ours.push(await appStart(home, display.DISPLAY));
        bare.push(await bareStart(profile, display.DISPLAY));
      }
      display.close();
      profile.remove();
      // For an administrator the windows' profile is elsewhere than in the home folder.
      for (const folder of [lastingProfile(join(home, ".config/Velmora/browser")).folder, home]) {
        rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
      }
      // The smallest time leaves out the slow first run: 900, 420, 400 and 410 ms give 400.
      const value = Math.min(...ours);
      return { value, ratio: value / Math.min(...bare) };
    },
  },
];
