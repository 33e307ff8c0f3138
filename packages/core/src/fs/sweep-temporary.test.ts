/*
 * Runs the sweep on real files in a trial folder, where only aged files with a writer's kind of
 * name may go.
 */
import { randomUUID } from "node:crypto";
import { readdirSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import { sweepTemporary } from "./sweep-temporary.ts";

test("only what a crash left half written is removed", async () => {
  const folder = trialFolder();
  const old = [`${randomUUID()}.tmp`, `settings.json.${randomUUID()}.tmp`];
  // The last matches the pattern and stays only because it is new.
  const kept = ["my notes.tmp", "settings.json", `new.${randomUUID()}.tmp`];
  for (const name of [...old, ...kept]) writeFileSync(join(folder, name), "");
  // Times are in seconds, so these date from 1970.
  for (const name of [...old, "my notes.tmp", "settings.json"])
    utimesSync(join(folder, name), 1, 1);
  await sweepTemporary([folder, join(folder, "missing")]);
  expect(readdirSync(folder).sort()).toEqual(kept.sort());
});
