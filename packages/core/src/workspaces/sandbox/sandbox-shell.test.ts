/*
 * Checks how an account id becomes a login to the sandbox container, and what the macOS sandbox
 * profile permits. The login tests ask `sandboxShell` for a shell over a trial folder and look at
 * the `user@host` it ends with, then at the files left on disk. No connection is opened, but
 * `ssh-keygen` really runs to make the key.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { trialFolder } from "../../trial-folder.ts";
import { macosProfile, sandboxWrap } from "./macos-sandbox.ts";
import { SandboxAccountError, sandboxSlots } from "./sandbox-accounts.ts";
import { sandboxChats, sandboxHint, sandboxShell } from "./sandbox-shell.ts";

/** A server whose sandbox container shares a folder with it. */
function server(more: Record<string, string> = {}) {
  const folder = trialFolder();
  const keys = join(folder, "shared", "authorized_keys");
  const env = { VELMORA_SANDBOX_HOST: "box", VELMORA_SANDBOX_KEYS: keys, ...more };
  // Each call builds a shell that remembers nothing of earlier ones, so it stands for a server
  // restart over the same files. An `undefined` in `changed` unsets a variable.
  const start = (changed: Record<string, string | undefined> = {}) => {
    const shell = sandboxShell({ ...env, ...changed }, folder);
    return async (account: string) => (await shell?.(account))?.args.at(-1);
  };
  return { folder, keys, start, slotFile: join(folder, "sandbox", "slots.json") };
}

describe("the way into the sandbox container", () => {
  test("is a user of its own for each account, also after a restart", async () => {
    const { folder, keys, start, slotFile } = server();
    const login = start();
    // Three requests at once: the queue lets "ada" take slot 0 and "ben" slot 1 before the second
    // "ada" finds her slot again.
    expect(await Promise.all(["ada", "ben", "ada"].map(login))).toEqual([
      "sbx000@box",
      "sbx001@box",
      "sbx000@box",
    ]);
    expect(readFileSync(slotFile, "utf8")).toBe(
      '{\n  "version": 1,\n  "accounts": {\n    "ada": 0,\n    "ben": 1\n  }\n}\n',
    );
    const accounts = join(folder, "shared", "accounts");
    // The exact listing also shows that no temporary file of the atomic write stays behind.
    expect(readdirSync(accounts)).toEqual(["sbx000", "sbx001"]);
    expect(readFileSync(join(accounts, "sbx001"), "utf8")).toBe("ben\n");
    const key = readFileSync(keys, "utf8");
    expect(key).toMatch(/^ssh-ed25519 .* velmora-server\n$/);

    // Without "ada" in the file slot 0 is free again, and the lowest free slot is given out first,
    // even though "ben" holds 1.
    writeFileSync(slotFile, '{"version":1,"accounts":{"ben":1}}');
    expect(await start()("cleo")).toBe("sbx000@box");
    expect(readFileSync(keys, "utf8")).toBe(key);
  });

  test("is refused with what an admin can do", async () => {
    const { start, slotFile } = server({ VELMORA_SANDBOX_SLOTS: "2" });
    const login = start();
    await Promise.all([login("ada"), login("ben")]);
    // Reads the same file, where "ben" has slot 1. With one slot allowed he is refused, not moved
    // to another user.
    const few = start({ VELMORA_SANDBOX_SLOTS: "1" });
    await expect(login("cleo")).rejects.toThrow("no free account left (all 2 are taken)");
    await expect(login("../ada")).rejects.toThrow("not one a folder can be named for");
    await expect(few("ben")).rejects.toThrow("is number 1, beyond VELMORA_SANDBOX_SLOTS (1)");
    await expect(start({ VELMORA_SANDBOX_KEYS: undefined })("ada")).rejects.toThrow(
      SandboxAccountError,
    );

    // In the last case "ada" takes slot 3 first, so the duplicate is reported for "ben".
    const broken = {
      "{": "not JSON",
      '{"version":2,"accounts":{}}': "unknown format",
      '{"version":1,"accounts":{"ada":3,"ben":3}}': "account ben has slot 3",
    };
    for (const [content, reason] of Object.entries(broken)) {
      writeFileSync(slotFile, content);
      await expect(start()("ada")).rejects.toThrow(`${slotFile} can't be used (${reason})`);
      // A file that can't be read stays as it was; starting over with an empty one would give
      // accounts the users of others.
      expect(readFileSync(slotFile, "utf8")).toBe(content);
    }
  });

  test("may be one user for everybody", async () => {
    const { start, slotFile } = server({ VELMORA_SANDBOX_USER: " box " });
    expect(await start()("ada")).toBe("box@box");
    expect(existsSync(slotFile)).toBe(false);
    expect(sandboxChats("ada", "/home/box")).toEqual({
      dir: "/home/box/chats/ada",
      from: "/home/box",
    });
    // A home below `/home/sandbox/u/` moves the chats out of it, to a folder where the runner can
    // start directly.
    expect(sandboxChats("ada", "/home/sandbox/u/sbx000").from).toBe("/home/sandbox/chats/ada");
  });
});

test("the number of users is a whole one", () => {
  expect([undefined, "", " 8 ", "9999"].map(sandboxSlots)).toEqual([256, 256, 8, 9999]);
  // `Number("1e2")` is 100 and in range; only the check for plain digits refuses it.
  for (const value of ["0", "10000", "2.5", "abc", "1e2"]) {
    expect(() => sandboxSlots(value)).toThrow(`from 1 to 9999, not "${value}".`);
  }
});

test("only a refused login gets the hint to update the container", () => {
  expect(sandboxHint("Permission denied (publickey)")).toContain("docker compose pull");
  expect(sandboxHint("Connection refused")).toBe("Connection refused");
});

test("on a Mac commands write to the chat's folder only, and never see what is private", () => {
  const profile = macosProfile('/Users/ada/a "b"\\c', "/Users/ada");
  const rules = profile.split("\n");
  const folder = '(subpath "/Users/ada/a \\"b\\"\\\\c")';
  // Later rules win, so the folder's own permission has to come last to hold even inside a hidden
  // folder.
  expect(rules.at(-1)).toBe(`(allow file-read* file-write* ${folder})`);
  expect(profile).toContain(`(require-any\n  ${folder} (subpath "/private/tmp")`);
  expect(profile).toContain('(deny file-read* file-write* (subpath "/Users/ada/.ssh")');
  // Drops quoted paths, whose letters don't count, then adds 1 for each opening parenthesis and
  // takes 1 off for each closing one.
  const depth = [...profile.replace(/"(\\.|[^"])*"/g, "")].reduce(
    (open, letter) => open + Number(letter === "(") - Number(letter === ")"),
    0,
  );
  expect(depth).toBe(0);
  expect(sandboxWrap("/chat", "/Users/ada", "linux")).toBeNull();
});
