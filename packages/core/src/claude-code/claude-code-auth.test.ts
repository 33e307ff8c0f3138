/*
 * Runs the sign-in class against a scripted program started as a real process, with a clock that
 * the tests move by hand. The tests go through signing in with a code, failing, cancelling and
 * signing out, then through a program that is absent or can't start. The last one checks on its
 * own how the final message is picked out of the program's output.
 */
import { join } from "node:path";
import { installScriptedCli, type ScriptedCli } from "@velmora/testkit/coding-cli/scripted-cli";
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import { beforeEach, expect, test, vi } from "vitest";
import { trialServer } from "../providers/trial-server.ts";
import { trialFolder } from "../trial-folder.ts";
import {
  ClaudeCodeAuth,
  type ClaudeCodeAuthDeps,
  lastLine,
  type SignInStatus,
} from "./claude-code-auth.ts";
import { startProcess } from "./start-process.ts";

// Each of many processes takes a second to start while the whole suite runs.
vi.setConfig({ testTimeout: 60_000 });

let dir: string;
let server: ModelServer;
let cli: ScriptedCli;
let now: number;
// Each test gets its own folder and a signed-out program, with the clock back at zero.
beforeEach(async () => {
  dir = trialFolder();
  server = await trialServer();
  cli = await installScriptedCli(server, dir, { signedIn: false });
  now = 0;
});

const auth = (deps: Partial<ClaudeCodeAuthDeps> = {}) =>
  new ClaudeCodeAuth({
    spawn: startProcess,
    program: async () => cli.path,
    cwd: dir,
    // The configuration folder lies in the trial folder, which keeps a sign-in from carrying over
    // into the next test.
    env: () => ({ PATH: process.env.PATH, CLAUDE_CONFIG_DIR: dir }),
    browser: false,
    now: () => now,
    ...deps,
  });

/**
 * Has to poll: submitCode only writes to the process, and the outcome is known once that process
 * has ended.
 */
const becomes = (person: ClaudeCodeAuth, status: SignInStatus) =>
  vi.waitFor(async () => expect(await person.status()).toEqual(status), { timeout: 30_000 });

const url = "https://claude.ai/oauth/authorize?code=true";
const account = { email: "person@example.com", plan: "max" };

test("signs in with the code that the page shows, and out again", async () => {
  const person = auth();
  expect(await person.signIn()).toEqual({ signedIn: false, signingIn: { url } });
  person.submitCode("  good\n");
  await becomes(person, { signedIn: true, account });
  // An answer is reused while it is less than 5,000 ms old: at 4,999 no process starts, at exactly
  // 5,000 one does.
  const asked = cli.starts().length;
  now += 4_999;
  await person.status();
  expect(cli.starts()).toHaveLength(asked);
  now += 1;
  await person.status();
  expect(cli.starts()).toHaveLength(asked + 1);
  expect(cli.starts().find(({ args }) => args[1] === "login")?.env.BROWSER).toBe("none");

  await person.signOut();
  expect(await person.status()).toEqual({ signedIn: false });
  expect(() => person.submitCode("good")).toThrow(
    "No sign-in is waiting for a code. Start it again.",
  );
});

test("tells why a sign-in failed, but nothing of one that was cancelled", async () => {
  const person = auth({ browser: true });
  await person.signIn();
  // The first start is the login itself, since signIn asks for the status only after it.
  expect(cli.starts()[0]?.env).not.toHaveProperty("BROWSER");
  person.submitCode("wrong");
  await becomes(person, { signedIn: false, error: "Login failed: Invalid code" });
  await person.signIn();
  // Cancelling lets go of the login before killing it, so the end of that process is no longer
  // recorded as an error.
  person.cancel();
  expect(await person.status(true)).toEqual({ signedIn: false });
});

test("does without the program, and with one that can't run", async () => {
  const missing = auth({ program: async () => undefined });
  expect(await missing.status()).toEqual({ signedIn: false });
  await expect(missing.signIn()).rejects.toThrow("Claude Code is not installed yet.");
  const broken = auth({ program: async () => join(dir, "nothing") });
  expect(await broken.status()).toMatchObject({
    signedIn: false,
    error: expect.stringContaining("ENOENT"),
  });
  // A failed start doesn't reject signIn: the process's error ends the wait for the page and comes
  // back in the status.
  expect(await broken.signIn()).toMatchObject({ error: expect.stringContaining("ENOENT") });
});

// In turn: pure guidance leaves nothing, a message on its own line is found behind blank ones, and
// a message on the prompt's line loses only the prompt.
test.each([
  ["Opening browser…\r\nvisit https://claude.ai/oauth/authorize?x\r\n", ""],
  ["Paste code here if prompted > \nLogin failed: Expired\n\n", "Login failed: Expired"],
  ["Paste code here if prompted > Login failed: Expired", "Login failed: Expired"],
])("finds what the program said last in %j", (output, line) => {
  expect(lastLine(output)).toBe(line);
});
