/*
 * Checks what `UserData` keeps between runs, on real files in fresh folders and with the real
 * `git`. Some tests write a spoilt file by hand and expect the answer for a missing one. Others
 * start several changes at once, to show that none is lost.
 */
import { execFileSync } from "node:child_process";
import { mkdir, readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test } from "vitest";
import { runProgram } from "../../runtime/run-program.ts";
import type { StringEncryption } from "../../runtime/string-encryption.ts";
import { UserData } from "./user-data.ts";

/**
 * Hex can be turned back without a key, so the tests need no keychain of the system.
 */
const encryption: StringEncryption = {
  encrypt: async (text) => Buffer.from(text).toString("hex"),
  decrypt: async (encrypted) => Buffer.from(encrypted, "hex").toString(),
};
const userData = (folder = trialFolder()) => new UserData(folder, encryption, runProgram);

test("a computer keeps its id, and shows the name that it has now", async () => {
  const data = userData();
  const first = await data.device("Studio.LOCAL", "darwin");
  expect(first).toMatchObject({ name: "Studio", platform: "macOS" });
  // A platform without an entry of its own, here `freebsd`, is shown as Linux. The id must stay
  // the same although the name has changed.
  expect(await data.device("desk", "freebsd")).toEqual({
    id: first.id,
    name: "desk",
    platform: "Linux",
  });
  // "me" doesn't pass as an id, so a new UUID of 36 characters takes its place.
  await writeFile(join(data.folder, "device.json"), '{"id":"me"}');
  expect((await data.device("desk", "linux")).id).toMatch(/^[\da-f-]{36}$/);
});

test("a sign-in counts for its own connection only", async () => {
  const data = userData();
  const local = { mode: "local" } as const;
  const server = { mode: "server", serverUrl: "https://a.example" } as const;
  expect([await data.connection(), await data.token(local)]).toEqual([null, null]);
  await data.saveConnection(server);
  // A second `UserData` on the same folder shows that the choice comes from the disk.
  expect(await userData(data.folder).connection()).toEqual(server);
  await data.saveToken(server, "secret");
  // The mask leaves just the permission bits: the owner may read and write, others nothing.
  expect((await stat(join(data.folder, "session.bin"))).mode & 0o777).toBe(0o600);
  expect(await data.token(server)).toBe("secret");
  expect(await data.token(local)).toBeNull();
  expect(await data.token({ ...server, serverUrl: "https://b.example" })).toBeNull();
  await writeFile(join(data.folder, "connection.json"), '{"mode":"server","serverUrl":"ftp://a"}');
  expect(await data.connection()).toBeNull();
});

test("update settings fall back together, and two changes at once both count", async () => {
  const data = userData();
  // One bad field spoils the whole file, so `automatic` comes back as true although the file says
  // false.
  await writeFile(join(data.folder, "updates.json"), '{"channel":"nightly","automatic":false}');
  expect(await data.updateSettings()).toEqual({ channel: "stable", automatic: true });
  await Promise.all([
    data.saveUpdateSettings({ channel: "beta" }),
    data.saveUpdateSettings({ automatic: false }),
  ]);
  expect(await data.updateSettings()).toEqual({ channel: "beta", automatic: false });
});

test("trusting a folder trusts its repository, once, whoever asks at the same moment", async () => {
  const data = userData();
  const [repository, plain] = [trialFolder(), trialFolder()];
  execFileSync("git", ["init", "-q", repository]);
  const inside = join(repository, "src");
  await mkdir(inside);
  // The first and third call find the same root at about the same time, yet it may be saved only
  // once.
  const roots = await Promise.all([data.trust(inside), data.trust(plain), data.trust(repository)]);
  expect(roots).toEqual([repository, plain, repository]);
  const saved = JSON.parse(await readFile(data.trustedFoldersFile, "utf8"));
  // Sorted, because whichever `git` call ends first is saved first.
  expect(saved.toSorted()).toEqual([repository, plain].toSorted());
});
