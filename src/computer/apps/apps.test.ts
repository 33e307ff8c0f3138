/*
 * Checks two things that decide what the agent may touch: which category an app's id falls into,
 * and how the settings file behaves when it is missing, incomplete or invalid. The second test
 * works on one file from start to end, so its steps depend on their order.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test } from "vitest";
import { changeComputerSettings, readComputerSettings } from "../settings-file.ts";
import { appCategory } from "./app-category.ts";

// Case doesn't matter in an id, and one that no catalogue lists is "other".
test.each([
  ["com.jetbrains.pycharm", "ide"],
  ["COM.APPLE.SAFARI", "browser"],
  ["elevated:gimp", "system"],
  ["velmora", "system"],
  ["org.gnome.Terminal", "terminal"],
  ["mousepad", "other"],
])("%s is known as %s", (id, category) => expect(appCategory(id)).toBe(category));

test("settings that can't be used count as none, and are never written", async () => {
  const file = join(trialFolder(), "computer-use.json");
  const fresh = await readComputerSettings(file, "linux");
  expect(fresh).toMatchObject({ enabled: false, mode: "background", moveAway: true, always: {} });
  expect(fresh.denied.map(({ id }) => id)).toContain("keepassxc");
  await writeFile(file, '{"enabled":true}');
  // A valid file without a deny list has an empty one; the password apps come only with fresh
  // settings.
  expect(await readComputerSettings(file, "linux")).toMatchObject({ enabled: true, denied: [] });
  await writeFile(file, '{"enabled":true,"mode":"all"}');
  // One bad value discards the whole file, so `enabled` is off again too.
  expect(await readComputerSettings(file, "linux")).toEqual(fresh);

  const tooMany = Array.from({ length: 501 }, (_, at) => ({ id: `a${at}`, name: "A" }));
  const change = changeComputerSettings(file, (now) => ({ ...now, denied: tooMany }), "linux");
  await expect(change).rejects.toThrow();
  // The refused change must leave the file as it was, down to its invalid mode.
  expect(await readFile(file, "utf8")).toContain('"all"');
  // A valid change starts from the fresh settings, not from the unusable ones.
  await changeComputerSettings(file, (now) => ({ ...now, enabled: true }), "linux");
  expect(await readComputerSettings(file, "linux")).toEqual({ ...fresh, enabled: true });
});
