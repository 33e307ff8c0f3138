/*
 * Checks how lending is stored in its file, one entry per server, with `applyLending` making the
 * changes. The tests cover changes made at once, files that are damaged in part or in whole, and
 * what a connector or address needs to be allowed.
 */
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { NO_LENDING } from "@velmora/protocol/device-lending";
import { LendingChange } from "@velmora/protocol/lending-change";
import { expect, test } from "vitest";
import { applyLending } from "./apply-lending.ts";
import { changeLending, readLending } from "./lending-file.ts";

const SERVER = "https://our.example";

function start() {
  const file = join(trialFolder(), "lending.json");
  // The change is parsed inside the callback, so malformed input rejects the returned promise just
  // as a refused change does.
  const change = (change: unknown, server = SERVER) =>
    changeLending(file, server, (lending) => applyLending(lending, LendingChange.parse(change)));
  return { file, change, read: (server = SERVER) => readLending(file, server) };
}

test("each server has its own entry, and changes that come at once all count", async () => {
  const { file, change, read } = start();
  expect(await read()).toEqual(NO_LENDING);
  const ssh = (host: string, allowed = true) => change({ kind: "ssh", host, allowed });
  // The expectation is attached at once and awaited later, so the rejection is handled when it
  // comes. The changes queued behind it must still go through.
  const fails = expect(ssh("-oProxyCommand=x")).rejects.toThrow();
  await Promise.all([ssh("a"), ssh("b"), ssh("a"), change({ kind: "home", allowed: false })]);
  await fails;
  await change({ kind: "scratch", allowed: true }, "http://studio");
  // "a" was allowed, then "b", then "a" again, which moved it to the end. Had the changes
  // overwritten each other, some would be lacking here.
  expect(await read()).toEqual({ ...NO_LENDING, home: false, ssh: ["b", "a"] });
  expect(await ssh("b", false)).toMatchObject({ ssh: ["a"] });
  expect(await read("http://studio")).toEqual({ ...NO_LENDING, scratch: true });
  // The mask leaves the permission bits alone: only the owner may read and write the file.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file, "utf8")).toMatch(/^\{\n {2}"https.*\}\n$/s);
});

test("what can’t be read is off, and stays off when something else is changed", async () => {
  const { file, change, read } = start();
  const off = { ...NO_LENDING, home: false };
  writeFileSync(file, JSON.stringify({ [SERVER]: { scratch: "yes", ssh: ["b"], home: false } }));
  // Each field is judged by itself: "yes" is no valid value for scratch and turns it off, while
  // the valid ssh list is kept.
  expect(await read()).toEqual({ ...off, ssh: ["b"] });
  writeFileSync(file, JSON.stringify({ [SERVER]: { home: "no" }, "http://studio": [] }));
  expect([await read(), await read("http://studio")]).toEqual([off, off]);
  // With broken JSON nobody can tell what any server was refused, so everything is off for all of
  // them.
  writeFileSync(file, "{");
  expect(await read()).toEqual(off);
  await change({ kind: "home", allowed: true });
  // The change gave only SERVER an entry of its own. The other server still falls under the entry
  // for any server, which was written back with the change.
  expect([await read(), await read("http://studio")]).toEqual([NO_LENDING, off]);
});

test("connectors and addresses are lent by what they run and reach", async () => {
  const { change, read } = start();
  const connector = { kind: "connector", id: "c", allowed: true };
  const program = { ...connector, command: "npx", args: ["-y", "notes"] };
  const names = (...envKeys: string[]) => change({ ...program, envKeys });
  await expect(change(connector)).rejects.toThrow("A connector is allowed by the program it runs.");
  await expect(names("API_TOKEN", "LD_PRELOAD")).rejects.toThrow(
    "A connector can't set LD_PRELOAD on this computer.",
  );
  await expect(names("GIT_DIR")).rejects.toThrow("A connector can't set GIT_DIR");
  const [first] = (await names("API_TOKEN", "B")).connectors;
  // Order and repetition of the variable names don't alter the fingerprint, and allowing the
  // connector again leaves a single entry.
  expect((await names("B", "API_TOKEN", "B")).connectors).toEqual([first]);

  const address = { kind: "http", id: "a", allowed: true };
  await expect(change(address)).rejects.toThrow("An address is allowed by its URL.");
  await change({ ...address, baseUrl: "http://127.0.0.1:11434" });
  expect((await read()).http).toEqual([{ id: "a", baseUrl: "http://127.0.0.1:11434" }]);
  expect((await change({ ...connector, allowed: false })).connectors).toEqual([]);
});
