import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { trialRepository } from "./trial-repository.ts";

const size = { cols: 80, rows: 24 };

test("a terminal belongs to one window, and waits for its person when they sign out", async () => {
  const { services, folder, signUp, window, person, here } = await trialRepository({
    "src/a.txt": "",
  });
  const token = await signUp("ada");
  const ada = window(token);
  const other = window(token);
  const bob = await person("bob");
  const output = ada.hear("terminals.data");
  const text = () => output.map(({ data }) => data).join("");
  const { terminalId } = await ada.call("terminals.open", { ...here, ...size, dir: "src" });
  const type = (data: string) => ada.call("terminals.write", { terminalId, data });
  await ada.call("terminals.resize", { terminalId, cols: 100, rows: 30 });
  await type("stty size; ls; echo $((40+2))\n");
  await expect.poll(text, { timeout: 5_000 }).toMatch(/30 100\s+a\.txt\s+42/);

  const attach = { terminalId, since: 0 };
  const notFound = { message: "This terminal is closed.", data: { code: "not_found" } };
  await expect(bob.call("terminals.attach", attach)).rejects.toMatchObject(notFound);
  await expect(other.call("terminals.close", { terminalId })).rejects.toThrow("Internal error");

  // What is printed once nobody is signed in waits for the person, and reaches no window.
  await type('echo wai""ting; until [ -e go ]; do sleep 0.05; done; echo la""te; touch done\n');
  await expect.poll(text).toMatch(/waiting\s+$/);
  await ada.call("auth.logout", {});
  const before = text();
  const file = (name: string) => join(folder.root, "src", name);
  writeFileSync(file("go"), "");
  await expect.poll(() => existsSync(file("done")), { timeout: 5_000 }).toBe(true);
  const again = window(services.accounts.signInOwner({ clientKind: "desktop" }).token);
  const missed = { terminalId, since: before.length };
  await expect
    .poll(() => again.call("terminals.attach", missed))
    .toEqual({ data: expect.stringMatching(/^late\s/), truncated: false });
  const ended = again.hear("terminals.exit");
  await again.call("terminals.write", { terminalId, data: "exit 3\n" });
  await expect.poll(() => ended).toEqual([{ terminalId, code: 3 }]);
  expect(text()).toBe(before);
  await expect(again.call("terminals.attach", attach)).rejects.toMatchObject(notFound);
});

test("a deleted person’s terminals end at once", async () => {
  const { folder, person, here } = await trialRepository();
  const root = await person("root");
  const bob = await person("bob");
  const { id } = await bob.call("account.get", {});
  const { terminalId } = await bob.call("terminals.open", { ...here, ...size });
  const line = "touch begun; while sleep 0.05; do date +%N > beat; done\n";
  await bob.call("terminals.write", { terminalId, data: line });
  const beat = join(folder.root, "beat");
  await expect.poll(() => existsSync(beat), { timeout: 5_000 }).toBe(true);
  await root.call("users.delete", { id });
  const last = readFileSync(beat, "utf8");
  await sleep(300);
  expect(readFileSync(beat, "utf8")).toBe(last);
});
