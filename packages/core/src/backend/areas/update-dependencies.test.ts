/*
 * Checks how the automatic update is tied to the backend: which settings make it look again, where
 * it is absent, how the last attempt is kept on disk, and how the environment sets its pace. The
 * tests start from trial sessions, and two of them read the file or the numbers straight from
 * `autoUpdateDependencies`.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { systemClock } from "../../clock.ts";
import { serverUpdatesFromEnv } from "../../updates/server-updates.ts";
import { trialSessions } from "../chat/trial-sessions.ts";
import { start } from "../start.ts";
import { autoUpdateDependencies } from "./update-dependencies.ts";

/**
 * An empty environment and a `fetch` that fails the test if it is called: these tests need a
 * source but no network.
 */
const source = serverUpdatesFromEnv({}, { fetch: () => expect.unreachable(), clock: systemClock });

test("the update looks again when admins want it otherwise, and at no other change", async () => {
  const { services } = await trialSessions({ surface: "web" });
  const { autoUpdate, settings } = services;
  if (!autoUpdate) return expect.unreachable();
  // Both spies are set before `start`, so that calls made during the start are counted too.
  const looks = vi.spyOn(autoUpdate, "poke");
  const starts = vi.spyOn(autoUpdate, "start");
  await start(services);
  expect(starts).toHaveBeenCalledOnce();
  // A neighbour in the same `server` section, which shows that not every change there makes the
  // update look.
  await settings.set("global", ["server", "signup"], "open");
  expect(looks).toHaveBeenCalledTimes(0);
  await settings.set("global", ["server", "updateChannel"], "beta");
  expect(looks).toHaveBeenCalledTimes(1);
  expect(services.serverUpdates?.channel).toBe("beta");
  await settings.set("global", ["server", "autoUpdate"], false);
  expect(looks).toHaveBeenCalledTimes(2);
  // Dependencies made afresh read the same settings, so the switch just turned off shows here as
  // well.
  expect(autoUpdateDependencies(services, source).enabled()).toBe(false);
});

test("a desktop has no updates of its own, nor has a server whose host says so", async () => {
  // An empty platform gives a desktop. The second is a server whose host passes null, which
  // differs from leaving `serverUpdates` out.
  for (const platform of [{}, { surface: "web", serverUpdates: null }] as const) {
    const { services } = await trialSessions(platform);
    expect([services.serverUpdates, services.autoUpdate]).toEqual([null, null]);
  }
});

test("the last attempt to install is remembered as long as its file can be read", async () => {
  const { services } = await trialSessions({ surface: "web" });
  const { memory } = autoUpdateDependencies(services, source);
  const file = join(services.platform.dataDir, "auto-update.json");
  await memory.save(null);
  expect(await memory.load()).toBe(null);
  await memory.save({ target: "2.0.0", at: 5 });
  expect(readFileSync(file, "utf8")).toBe('{"target":"2.0.0","at":5}');
  expect(await memory.load()).toEqual({ target: "2.0.0", at: 5 });
  // Cut off in the middle, a target that isn't text, and a missing time: each counts as no memory
  // instead of throwing.
  for (const broken of ['{"target":"2.0', '{"target":2,"at":5}', '{"target":"2.0.0"}']) {
    writeFileSync(file, broken);
    expect(await memory.load(), broken).toBe(null);
  }
  // Saving null removes the file, so reading it fails with `ENOENT`.
  await memory.save(null);
  expect(() => readFileSync(file)).toThrow("ENOENT");
});

test("the environment sets the update's pace within limits", async () => {
  const { services } = await trialSessions({ surface: "web" });
  // Swaps only the environment and keeps the other services, then returns the three values in the
  // order check, watch, quiet.
  const pace = (seconds?: string, watch?: string, quiet?: string) => {
    const env = {
      VELMORA_AUTO_UPDATE_CHECK_SECONDS: seconds,
      VELMORA_AUTO_UPDATE_WATCH_MS: watch,
      VELMORA_AUTO_UPDATE_QUIET_MS: quiet,
    };
    const platform = { ...services.platform, env };
    const given = autoUpdateDependencies({ ...services, platform }, source);
    return [given.intervalMs, given.watchMs, given.quietMs];
  };
  expect(pace()).toEqual([undefined, undefined, undefined]);
  // Empty text counts as unset. The quiet time of 50 is dropped too, because it is only read where
  // a watch time is given.
  expect(pace("", "", "50")).toEqual([undefined, undefined, undefined]);
  // Each is below its limit: 5 seconds become 30, so 30,000 ms, 5 ms become 20, and -1 becomes 0.
  expect(pace("5", "5", "-1")).toEqual([30_000, 20, 0]);
  // Text that isn't a number falls back to 60 seconds and 3000 ms, while the quiet time is taken
  // as it is.
  expect(pace("often", "soon", "50")).toEqual([60_000, 3000, 50]);
  // Zero gives the fallback of 60 seconds and not the minimum of 30, and a missing quiet time
  // becomes 0.
  expect(pace("0", "100")).toEqual([60_000, 100, 0]);
});
