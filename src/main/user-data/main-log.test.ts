/*
 * Checks `MainLog` against real files in a fresh folder, with the clock fixed at 0 where
 * timestamps matter.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test } from "vitest";
import { MainLog } from "./main-log.ts";

test("a log that has grown too long moves aside before the next line", () => {
  const log = new MainLog(join(trialFolder(), "logs"), () => 0);
  const limit = 1024 * 1024;
  writeFileSync(log.path, "x".repeat(limit));
  log.write("start");
  // A file of exactly the limit isn't beyond it, so "start" still joins the old one: 24 characters
  // of time, a space, 5 letters and a line break make 31.
  const old = log.path.replace("main.log", "main.old.log");
  expect(readFileSync(log.path, "utf8").slice(limit)).toBe("1970-01-01T00:00:00.000Z start\n");
  log.writeFailure("start failed", "no disk");
  expect(readFileSync(log.path, "utf8")).toBe("1970-01-01T00:00:00.000Z start failed: no disk\n");
  expect(readFileSync(old, "utf8")).toHaveLength(limit + 31);
});

test("the end of the log is read in whole lines", () => {
  const log = new MainLog(trialFolder());
  expect(log.tail(100)).toEqual([]);
  // The 256 KiB that are read begin within the first line, which is therefore dropped.
  writeFileSync(log.path, `${"a".repeat(300 * 1024)}\n\n${"b".repeat(5000)}\r\nlast\n`);
  expect(log.tail(100)).toEqual([`${"b".repeat(2000)}…`, "last"]);
  expect(log.tail(1)).toEqual(["last"]);
  expect(log.tail(0)).toEqual([]);
});
