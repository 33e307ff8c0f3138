/*
 * Tests AutoUpdate against a fake server whose fields a test changes between looks, with a held
 * clock that moves only when told to. In most tests the updater is never started, so no timer is
 * set and each look is a direct call to tick after some time has passed. Orders, announcements,
 * log lines and the stored attempt are recorded on the same server object and compared at the end
 * of a step. The last test starts the updater and checks its own timing.
 */
import type { ServerUpdateJob } from "@velmora/protocol/server-updates";
import { expect, test, vi } from "vitest";
import { HeldClock } from "../scripted-clock.ts";
import { AutoUpdate, type AutoUpdateDeps, type UpdateSource } from "./auto-update.ts";
import type { InstallAttempt } from "./install-attempt.ts";
import type { UpdaterState } from "./server-updates.ts";

const MINUTE = 60_000;

/** A server that runs 1.0.0 while 2.0.0 is out, and whose looks the test takes itself. */
function start(stored: InstallAttempt | null = null) {
  // The dependencies read this object at each call, so changing a field takes effect at the next
  // look without building a new AutoUpdate.
  const clock = new HeldClock();
  const server = {
    newest: "2.0.0" as string | undefined,
    isOn: true,
    turns: 0,
    isHeld: false,
    stored,
    job: { state: "idle", message: null, pulledAt: null } as Partial<ServerUpdateJob>,
    updater: { ok: true, downloadsAhead: true, exactVersions: true, source: false },
    orders: [] as string[],
    told: [] as boolean[],
    log: [] as string[],
  };
  const source: UpdateSource = {
    version: "1.0.0",
    // With no exact version, the look skips its check that the updater can install one.
    exactVersion: () => undefined,
    updaterUpdate: () => "command",
    refreshLatest: async () => server.newest,
    updaterState: async () => ({ ...server.updater, job: server.job }) as UpdaterState,
    pull: vi.fn(async () => {
      server.orders.push("pull");
      return "started" as const;
    }),
    install: vi.fn(async (isPulled: boolean) => {
      // The flag tells whether the image was downloaded ahead, and the recorded order keeps the
      // two cases apart.
      server.orders.push(isPulled ? "install" : "pull and install");
    }),
  };
  const deps: AutoUpdateDeps = {
    source,
    clock,
    enabled: () => server.isOn,
    activity: () => ({ turns: server.turns, background: 0 }),
    hold: (isHeld) => {
      server.isHeld = isHeld;
    },
    announce: ({ installing }) => server.told.push(installing),
    log: (line) => server.log.push(line),
    memory: {
      load: async () => server.stored,
      save: async (attempt) => {
        server.stored = attempt;
      },
    },
  };
  const update = new AutoUpdate(deps);
  // The default of 3000 ms equals the default quiet time, so two idle looks in a row are enough to
  // install: the first notes when the quiet began, the second finds it long enough.
  const look = async (passed = 3000) => {
    clock.pass(passed);
    await update.tick();
    return update.snapshot().state;
  };
  return { server, source, update, clock, look };
}

test("a newer version is downloaded, and installed once nobody is at work", async () => {
  const { server, update, clock, look } = start();
  expect(await look()).toBe("downloading");
  server.job = { state: "pulling" };
  expect(await look()).toBe("downloading");
  server.job = { state: "idle", pulledAt: 1 };
  server.turns = 1;
  expect(await look()).toBe("waiting");
  expect(update.snapshot()).toMatchObject({
    version: "2.0.0",
    waitingFor: { turns: 1, background: 0 },
  });
  server.turns = 0;
  // The quiet is counted from this look, not from the moment the turn ended, so 0 ms have passed
  // and nothing is held yet.
  expect(await look()).toBe("waiting");
  expect([server.isHeld, server.told]).toEqual([false, []]);
  expect(await look()).toBe("installing");
  expect([server.isHeld, server.told]).toEqual([true, [true]]);
  expect(server.orders).toEqual(["pull", "install"]);
  expect(server.stored).toEqual({ target: "2.0.0", at: clock.now() });

  // The server would end here. It didn't, so work goes on.
  server.job = { state: "restarting" };
  // Exactly five minutes is still within the limit, which has to be exceeded; the next look, 1 ms
  // later, fails.
  expect(await look(5 * MINUTE)).toBe("installing");
  expect(await look(1)).toBe("failed");
  expect(update.snapshot().error).toBe("The update did not restart the server.");
  // A failed installation releases the turns, tells clients that it is off, and clears the stored
  // attempt, so the version isn't taken for one installed to no effect.
  expect([server.isHeld, server.told, server.stored]).toEqual([false, [true, false], null]);
});

test("a turn that starts at the last moment goes first", async () => {
  const { server, source, look } = start();
  vi.mocked(source.pull).mockResolvedValue("unsupported");
  expect(await look()).toBe("waiting");
  // One value is used up each time the activity is read. The second look reads 0 and finds enough
  // quiet, then holds turns and reads 1, so it lets go and the quiet starts over. The third look
  // reads 0 and the fourth reads 0 twice, the last one from the fallback, and installs.
  const looks = [0, 1, 0, 0];
  Object.defineProperty(server, "turns", { get: () => looks.shift() ?? 0 });
  expect(await look()).toBe("waiting");
  expect(server.isHeld).toBe(false);
  expect(await look()).toBe("waiting");
  expect(await look()).toBe("installing");
  expect(server.orders).toEqual(["pull and install"]);
});

test("failures in a row put the next attempt off for longer, until another version is out", async () => {
  const { server, update, clock, look } = start();
  await look();
  const pauses = [];
  for (let failed = 0; failed < 5; failed += 1) {
    // The job still says failed when the pause is over. That old failure isn't counted again,
    // because failing cleared the version the download was asked for, so the next look asks for a
    // new one.
    server.job = { state: "failed", message: "No space" };
    expect(await look()).toBe("failed");
    const { error, retryAt } = update.snapshot();
    expect(error).toBe("No space");
    pauses.push(((retryAt ?? 0) - clock.now()) / MINUTE);
    expect(await look(1000)).toBe("failed");
    // Set during the fourth failure, so the look after its pause finds 2.1.0 and resets the count;
    // the fifth failure then waits 5 minutes again, not 60.
    if (failed === 3) server.newest = "2.1.0";
    expect(await look((pauses.at(-1) ?? 0) * MINUTE)).toBe("downloading");
  }
  expect(pauses).toEqual([5, 15, 60, 60, 5]);
  // The last line announces the new download, so the failure is the one before it.
  expect(server.log.at(-2)).toBe("Automatic update failed: No space. Trying again in 5 minutes.");
});

test("a version that was installed to no effect is left alone for a day", async () => {
  const { server, update, clock, look } = start({ target: "2.0.0", at: Date.now() });
  expect(await look()).toBe("failed");
  const { error, retryAt } = update.snapshot();
  expect(error).toContain("Velmora 2.0.0 was installed, but this server still runs 1.0.0.");
  expect(retryAt).toBe((server.stored?.at ?? 0) + 24 * 60 * MINUTE);
  // Turned off and on again, only another version is tried.
  server.isOn = false;
  expect(await look()).toBe("idle");
  expect(update.snapshot()).toMatchObject({ version: null, error: null });
  server.isOn = true;
  expect(await look()).toBe("failed");
  // Switching off clears the error and the pause but not the remembered attempt, and the pause is
  // worked out from the time of that attempt, so it comes out the same.
  expect(update.snapshot().retryAt).toBe(retryAt);
  expect(await look((retryAt ?? 0) - clock.now())).toBe("downloading");

  // Here the server already runs the version that was tried, so the attempt succeeded and its
  // record is dropped.
  const updated = start({ target: "1.0.0", at: Date.now() });
  await updated.look();
  expect(updated.server.stored).toBe(null);
});

test("there is nothing to do without a newer version, an updater or images", async () => {
  const { server, update, look } = start();
  server.newest = "1.0.0";
  expect(await look()).toBe("idle");
  server.newest = "2.0.0";
  server.updater.source = true;
  expect(await look()).toBe("idle");
  // An updater that isn't ok but gives no error means there is none to use, which isn't a failure.
  // With an error text, the same state is one.
  Object.assign(server.updater, { ok: false, error: null });
  expect(await look()).toBe("idle");
  Object.assign(server.updater, { error: "The updater is gone" });
  expect(await look()).toBe("failed");
  expect(update.snapshot().error).toBe("The updater is gone");
  expect(server.orders).toEqual([]);
});

test("an admin's update holds turns until it fails, also when a look is under way", async () => {
  const { server, source, update, look } = start();
  server.isOn = false;
  update.adopt("2.0.0");
  expect([server.isHeld, update.snapshot().state]).toEqual([true, "installing"]);
  // Automatic updates are off here, yet the failure is noticed: a running installation is watched
  // before the setting is looked at.
  server.job = { state: "failed", message: null };
  expect(await look()).toBe("failed");
  expect(update.snapshot().error).toBe("The update failed.");
  expect([server.isHeld, server.told]).toEqual([false, [true, false]]);

  server.isOn = true;
  const asked = Promise.withResolvers<string>();
  source.refreshLatest = () => asked.promise;
  // Runs up to the pending version request before adopt is called, so the admin steps in while the
  // look is waiting.
  const looking = look(5 * MINUTE);
  update.adopt("2.0.0");
  // On its own, this answer would reset everything and release the turns, as nothing newer is out.
  // The look drops it because an admin acted meanwhile.
  asked.resolve("1.0.0");
  expect(await looking).toBe("installing");
  expect(server.isHeld).toBe(true);
  update.abandon();
  expect([server.isHeld, update.snapshot().state]).toEqual([false, "idle"]);
  expect(server.told).toEqual([true, false, true, false]);
});

test("looks follow one another, and come at once when they are asked for", async () => {
  const { server, update, clock } = start();
  const passed = async (ms: number) => {
    clock.pass(ms);
    // Lets the promises of a look that the clock has just set off settle before the state is read.
    await new Promise(setImmediate);
    return update.snapshot().state;
  };
  update.start();
  expect(await passed(9_999)).toBe("idle");
  expect(await passed(1)).toBe("downloading");
  server.job = { state: "idle", pulledAt: 1 };
  expect(await passed(2_999)).toBe("downloading");
  expect(await passed(1)).toBe("waiting");
  server.isOn = false;
  update.poke();
  expect(await passed(0)).toBe("idle");
  server.isOn = true;
  update.stop();
  // After stop, a poke sets no timer, so the state stays idle although updates are on again and a
  // minute passes.
  update.poke();
  expect(await passed(MINUTE)).toBe("idle");
});
