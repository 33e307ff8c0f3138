/*
 * Follows a connection through choosing, signing in, forgetting and a new run. The real UserData
 * works on a temporary folder, and the host and the callbacks write what they are told into one
 * list, so the tests can check the order of effects.
 */
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test } from "vitest";
import { runProgram } from "../../runtime/run-program.ts";
import { UserData } from "../user-data/user-data.ts";
import { AppConnection } from "./app-connection.ts";

const cipher = { encrypt: async (text: string) => text, decrypt: async (text: string) => text };

/**
 * Each create gives a new AppConnection over the same data, which is how a test plays the next
 * run.
 */
function trial(encryption = cipher) {
  const done: unknown[] = [];
  const data = new UserData(trialFolder(), encryption, runProgram);
  const create = () =>
    new AppConnection({
      data,
      host: {
        start: () => done.push("start"),
        stop: async () => void done.push("stop"),
        post: (message) => done.push(message),
      },
      // Only an address that contains chat.test has a server that answers.
      answers: async (serverUrl) => serverUrl.includes("chat.test"),
      changed: () => {},
      signedIn: () => done.push("signed in"),
      reloadWindows: () => done.push("reload"),
    });
  return { done, create, connection: create() };
}

test("a choice counts once its server answers, and the next run knows it", async () => {
  const { done, connection, create } = trial();
  await expect(connection.signIn("t")).rejects.toThrow("Choose a connection first.");
  expect(await connection.choose({ mode: "server", serverUrl: "gone.test" })).toMatch(
    /^No Velmora server answered at /,
  );
  // A refused choice stops no process and leaves no connection behind.
  expect([done, connection.current]).toEqual([[], null]);

  expect(await connection.choose({ mode: "server", serverUrl: "chat.test/" })).toBeNull();
  // The old process has to be gone before the new one starts, and pages reload last. The splice
  // also empties the list for the next check.
  expect(done.splice(0)).toEqual(["stop", "start", "reload"]);
  expect(await connection.signIn("t1")).toBe(true);
  expect(done.splice(0)).toEqual([{ kind: "token", token: "t1" }, "signed in"]);
  const next = create();
  await next.load();
  // The stored address has gained its scheme and lost the trailing slash.
  expect([next.key, next.token]).toEqual(["https://chat.test", "t1"]);

  // Another place has another sign-in.
  expect(await next.choose({ mode: "local" })).toBeNull();
  expect([next.key, next.token]).toEqual(["local", null]);
  await next.forget();
  await next.load();
  expect(next.key).toBeNull();
});

test("a sign-in that can't be stored holds until the app quits", async () => {
  const locked = async () => {
    throw new Error("The keyring is locked.");
  };
  const { connection, create, done } = trial({ encrypt: locked, decrypt: locked });
  await connection.choose({ mode: "local" });
  // Drops what choosing recorded, so that done[0] is the first effect of signing in.
  done.length = 0;
  expect(await connection.signIn("t1")).toBe(false);
  expect([connection.token, done[0]]).toEqual(["t1", { kind: "token", token: "t1" }]);
  const next = create();
  await next.load();
  // The choice itself was stored in spite of the locked cipher; just the token is missing.
  expect([next.key, next.token]).toEqual(["local", null]);
});
