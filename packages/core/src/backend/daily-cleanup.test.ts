/*
 * Tests the two halves of the cleanup apart. The first test calls run directly on real sessions
 * and checks what is deleted and who hears of it; the second replaces run and moves a fake clock
 * to check only the schedule.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { DailyCleanup } from "./daily-cleanup.ts";
import { trialServices } from "./trial-services.ts";

const DAY_MS = 24 * 60 * 60_000;

test("the daily cleanup keeps to each person's retention", async () => {
  const { services, signUp, connect, end } = await trialServices();
  onTestFinished(end);
  const { sessions, prefs, dailyCleanup } = services;
  const eve = connect({ token: await signUp("eve") }).connection.auth?.user.id;
  const { get } = prefs;
  // The spy fails for Eve alone. Everybody else goes to the original get, taken before the spy
  // replaced it and called with prefs as its receiver.
  vi.spyOn(prefs, "get").mockImplementation((id) => {
    // What one person's preferences hold may be unreadable.
    if (id === eve) throw new Error("damaged");
    return get.call(prefs, id);
  });
  const ada = connect({ token: await signUp("ada") });
  const bob = connect({ token: await signUp("bob") });
  const idOf = ({ connection }: typeof ada) => connection.auth?.user.id ?? "";
  prefs.set(idOf(ada), ["privacy", "historyRetentionDays"], 30);

  // One day past Ada's 30 days of retention.
  const old = { updatedAt: Date.now() - 31 * DAY_MS };
  const create = async (userId: string, patch: object) => {
    const { id } = await sessions.create({ mode: "chat", userId });
    await sessions.patchQuietly(id, patch);
    return id;
  };
  const gone = await create(idOf(ada), old);
  // Each is spared for a different reason: pinned though old, recently updated, and owned by Bob,
  // who has set no retention.
  const kept = [
    await create(idOf(ada), { ...old, pinnedAt: 1 }),
    await create(idOf(ada), {}),
    await create(idOf(bob), old),
  ];
  await dailyCleanup.run();
  expect(await sessions.getRow(gone)).toBeUndefined();
  for (const id of kept) expect(await sessions.getRow(id)).toBeDefined();
  // Only the removal shows up here, as the sessions were made and patched without events for Ada.
  expect(ada.events).toEqual([
    { name: "sessions.removed", payload: { id: gone } },
    { name: "projects.changed", payload: {} },
  ]);
  expect(bob.events).toEqual([]);
});

test("a cleanup that was missed comes soon after the start, and no second one that day", async () => {
  const { services, end } = await trialServices();
  onTestFinished(end);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const run = vi.spyOn(DailyCleanup.prototype, "run").mockResolvedValue();
  // Each call makes a new instance, as a restart would, so the last run is known only from the
  // file in the data folder.
  const startFor = async (ms: number) => {
    const cleanup = new DailyCleanup(services);
    cleanup.start();
    await vi.advanceTimersByTimeAsync(ms);
    cleanup.dispose();
  };
  // With no earlier run the cleanup is overdue and comes after five minutes, well within these six
  // hours.
  await startFor(DAY_MS / 4);
  expect(run).toHaveBeenCalledTimes(1);
  // The last run is now almost six hours old, so the next is due in about eighteen, beyond this
  // start's six.
  await startFor(DAY_MS / 4);
  expect(run).toHaveBeenCalledTimes(1);
  // A further day makes it overdue again, so the third start runs it after five minutes.
  vi.setSystemTime(Date.now() + DAY_MS);
  await startFor(DAY_MS / 4);
  expect(run).toHaveBeenCalledTimes(2);
});
