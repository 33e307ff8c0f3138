/*
 * Opens a chat of 200 turns in a real page and checks where it starts and how much of it is drawn.
 * The turns are written straight into the stand's database, as asking for them one by one would
 * take a model run each. Turn 199 must be in view at first, while turn 99 is drawn once somebody
 * scrolls to it.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openDatabase } from "@velmora/core/store/open-database";
import { expect, onTestFinished, test } from "vitest";
import { hasBrowser } from "./stand/browser.ts";
import { answerOf, writeTalk } from "./stand/data/talk.ts";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { open, stand } = inBrowser();

const about = "a long conversation opens at its end, and draws its past where somebody reads";
test.skipIf(!hasBrowser)(about, { timeout: 90_000 }, async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "velmora-"));
  // The test picks the data folder itself, so that it can open the same database file as the
  // backend.
  const at = await stand({ platform: { dataDir } });
  onTestFinished(() => rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 }));
  const window = openWindow(at.backend, { token: at.signIn() });
  const { id } = await window.call("sessions.create", { mode: "chat" });
  const database = openDatabase(join(dataDir, "velmora.db"));
  database.transaction(() => writeTalk(database, id, 200));
  database.close();

  const page = await open({ at, route: `/chat/${id}` });
  const answer = (index: number) => page.getByText(answerOf(index));
  // The distance of an answer from the top of the view, or -1 when it has no box. The check for
  // more than 0 further down therefore also rules out a missing answer.
  const heightOf = async (index: number) => (await answer(index).boundingBox())?.y ?? -1;
  await answer(199).waitFor();
  await expect.poll(() => heightOf(199)).toBeLessThan(720);
  // A turn that isn't drawn yet has its text in an element with data-turn. Scrolling there
  // replaces that element, and more than 50 others must remain.
  const waiting = page.locator("[data-turn]", { hasText: answerOf(99) });
  expect(await waiting.count()).toBe(1);

  await answer(99).scrollIntoViewIfNeeded();
  await waiting.waitFor({ state: "detached" });
  await expect.poll(() => heightOf(99)).toBeGreaterThan(0);
  expect(await heightOf(99)).toBeLessThan(720);
  expect(await page.locator("[data-turn]").count()).toBeGreaterThan(50);
});
