/*
 * Drives the bridge from both ends: trial starts one in a folder of its own, TrialExtension plays
 * the browser's side, and the tests compare statuses, answers and what the extension heard. Time
 * stands still on a HeldClock until pass moves it, which decides timeouts and which browser was
 * used last. What crosses real processes and sockets is awaited with vi.waitFor instead. The
 * framing test also feeds FrameReader directly and starts the registered host by itself.
 */
import { execFile } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { mkdir, stat } from "node:fs/promises";
import { connect } from "node:net";
import { join } from "node:path";
import { HeldClock } from "@velmora/core/scripted-clock";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, onTestFinished, test, vi } from "vitest";
import { runProgram } from "../runtime/run-program.ts";
import { type BrowserBridgeOptions, startBrowserBridge } from "./bridge/browser-bridge.ts";
import { FrameReader, frame } from "./host/frames.ts";
import type { PanelLink, PanelShell } from "./panel/panel-link.ts";
import { TrialExtension } from "./trial-extension.ts";

async function trial(panels: Partial<PanelShell> = {}) {
  // The host's folder may be called anything.
  const home = join(trialFolder(), "it's $HOME & more");
  const chromium = join(home, ".config/chromium");
  // Made before the bridge starts, because registration runs during the start and the tests look
  // for its result in here.
  await mkdir(chromium, { recursive: true });
  const clock = new HeldClock();
  const log: string[] = [];
  const options: BrowserBridgeOptions = {
    configDir: join(home, ".velmora"),
    executable: process.execPath,
    script: join(import.meta.dirname, "host/main.ts"),
    register: true,
    platform: "linux",
    home,
    env: {},
    run: runProgram,
    log: (line) => log.push(line),
    panels: {
      openPanel: () => "Sign in to the Velmora app first.",
      reveal: () => {},
      readBlob: async () => null,
      artifactBase: async () => null,
      ...panels,
    },
    host: () => ({ deviceId: "device", computer: "desk", server: null }),
    onConnections: () => {},
    clock,
  };
  const bridge = await startBrowserBridge(options);
  onTestFinished(() => bridge.stop());
  const hosts = join(chromium, "NativeMessagingHosts");
  // Counts log lines since the start, so browsers that have gone still count. The space in the
  // pattern keeps "disconnected" out.
  const connected = (count: number) =>
    vi.waitFor(
      () => expect(log.filter((line) => / connected/.test(line))).toHaveLength(count),
      10_000,
    );
  return { bridge, clock, log, options, hosts, connected };
}

const installId = "0b4ff5a5-4b4c-4f2a-9a53-3d1d6f1f2c11";

test("the agent works in the browser that has its tab, else in the one used last", async () => {
  const { bridge, clock, log, hosts, connected } = await trial();
  expect(bridge.status()).toMatchObject({ connected: false });
  // The first browser fails at tabs.closeSession, to show that one failure leaves the other's
  // count intact.
  const answers = (tab: number) => (method: string, params: unknown) => {
    if (method === "tabs.open") return { tab };
    if (method === "tabs.closeSession" && tab === 1) throw new Error("No such session");
    return method === "tabs.closeSession" ? { closed: 2 } : { in: tab, params };
  };
  const first = await TrialExtension.connect(hosts, { browser: "Brave", installId }, answers(1));
  expect(await first.hears("host")).toEqual({
    host: { deviceId: "device", computer: "desk", server: null },
  });
  // The answer makes the first browser the owner of tab 1 and of conversation "s", on which the
  // calls below rely.
  expect(await bridge.call("tabs.open", { session: { id: "s", title: "T" } })).toEqual({ tab: 1 });
  // Gives the second browser a later hello than the first, which makes it the one in use.
  clock.pass(1);
  const second = await TrialExtension.connect(hosts, { input: "page" }, answers(2));
  await connected(2);
  expect(bridge.status()).toEqual({
    connected: true,
    browser: "Chromium",
    extensionVersion: "0.2.0",
    input: "page",
    others: [{ browser: "Brave", extensionVersion: "0.2.0" }],
    installIds: [installId],
  });
  // With neither tab nor session, the call goes to the browser in use, the second.
  expect(await bridge.call("page.read", {})).toMatchObject({ in: 2 });
  expect(await bridge.call("page.read", { tab: 1 })).toEqual({ in: 1, params: { tab: 1 } });
  // The session is a plain string here and was an object with an id at tabs.open; both must lead
  // to the same owner.
  expect(await bridge.call("overlay.end", { session: "s" })).toMatchObject({ in: 1 });
  // The first browser's error counts 0 and the second closes 2, so the sum is 2.
  expect(await bridge.call("tabs.closeSession", { session: "s" })).toEqual({ closed: 2 });

  clock.pass(1);
  // Focus sets the first browser's time to the clock's, now one past the second's hello, so it
  // becomes the one in use.
  first.say({ focus: true });
  await vi.waitFor(() => expect(bridge.status().browser).toBe("Brave"));
  expect(await first.close()).toBe(0);
  await vi.waitFor(() => expect(log.at(-1)).toContain("disconnected: Brave"));
  // A browser's tabs are forgotten when it goes, so tab 1 no longer has an owner and the call
  // falls to the second.
  expect(await bridge.call("page.read", { tab: 1 })).toMatchObject({ in: 2 });
  await second.close();
});

test("a browser that doesn't answer, goes away or is too new is told to the agent", async () => {
  const { bridge, clock, hosts, connected } = await trial();
  // Protocol 2 isn't the one that the app speaks: the browser is named in the status but gets no
  // calls.
  const newer = await TrialExtension.connect(hosts, { browser: "Edge", protocol: 2 });
  await connected(1);
  expect(bridge.status()).toMatchObject({ connected: false, browser: "Edge" });
  await expect(bridge.call("tabs.list", {})).rejects.toThrow("update both");
  await newer.close();

  // Fails tabs.close and gives nothing back for other methods, which leaves those calls waiting.
  const silent = await TrialExtension.connect(hosts, {}, (method) => {
    if (method === "tabs.close") throw new Error("There is no such tab.");
  });
  // The browser that was closed above is still in the log, so this one makes two.
  await connected(2);
  await expect(bridge.call("tabs.close", { tab: 3 })).rejects.toThrow("There is no such tab.");
  const late = bridge.call("page.read", { tab: 3 });
  // Exactly the default timeout of a call, which the message gives as 60 seconds.
  clock.pass(60_000);
  await expect(late).rejects.toThrow("The browser didn't answer page.read within 60 seconds.");
  const waiting = bridge.call("page.read", { tab: 3 });
  // The expectation is attached before the connection closes, so that the rejection already has a
  // handler when it comes.
  const told = expect(waiting).rejects.toThrow("The browser closed its connection to Velmora.");
  await silent.close();
  await told;
});

test("nobody without this run's token gets in", async () => {
  const { bridge, options } = await trial();
  const run = join(options.configDir, "run");
  const modes = await Promise.all(
    [run, join(run, "browser.token"), join(run, "browser.sock")].map(async (path) =>
      ((await stat(path)).mode & 0o777).toString(8),
    ),
  );
  expect(modes).toEqual(["700", "600", "600"]);
  // Each first line fails to bring the token, and the hello sent after it must not be accepted
  // either: the socket closes and no browser is counted.
  for (const line of ['{"hello":{"protocol":1}}', `{"auth":"${"0".repeat(64)}"}`, "", "no JSON"]) {
    const socket = connect(join(run, "browser.sock"));
    socket.write(`${line}\n{"hello":{"protocol":1}}\n`);
    await once(socket, "close");
  }
  expect(bridge.status().connected).toBe(false);
  // trial stops the bridge again when the test finishes, so stop has to bear a second call.
  await bridge.stop();
  expect(existsSync(join(run, "browser.sock"))).toBe(false);
});

test("messages of any size pass in any pieces, and too long ones end the host", async () => {
  const texts: string[] = [];
  const frames = new FrameReader((text) => texts.push(text));
  const bytes = Buffer.concat([frame('"ä"'), frame("{}"), frame(`"${"x".repeat(100)}"`)]);
  // Steps of 3 cut through the 4 bytes of a length and through a character: "ä" takes bytes 5 and
  // 6, which fall into the second and third pieces. The third piece also brings the first byte of
  // the next message.
  for (let at = 0; at < bytes.length; at += 3) frames.push(bytes.subarray(at, at + 3));
  expect(texts).toEqual(['"ä"', "{}", `"${"x".repeat(100)}"`]);

  const { options } = await trial();
  const host = execFile(join(options.configDir, "browser/velmora-browser-host"));
  // Read with the lowest byte first, this announces 4 × 2^24 + 1 = 67,108,865 bytes, one more than
  // the reader's limit of 64 MiB. The host exits with 1 without waiting for the message itself.
  host.stdin?.write(Buffer.from([1, 0, 0, 4]));
  expect(await once(host, "exit")).toEqual([1, null]);
});

test("a side panel talks to the backend, but may do less than the app", async () => {
  const posted: unknown[] = [];
  const link: PanelLink = { post: (message) => posted.push(message), close: vi.fn() };
  // Both are replaced when the panel opens, so that the test can speak for the backend and end the
  // link.
  let deliver: (message: unknown) => void = () => {};
  let ended = () => {};
  const reveal = vi.fn();
  const { hosts } = await trial({
    openPanel: (toPanel, whenEnded) => {
      deliver = toPanel;
      ended = whenEnded;
      return link;
    },
    reveal,
    readBlob: async (sha256) =>
      sha256.startsWith("a") ? { mime: "text/plain", bytes: Buffer.from("hello") } : null,
    artifactBase: async () => "http://127.0.0.1:1/",
  });
  const extension = await TrialExtension.connect(hosts, {});
  // Waits until more has been heard and takes the latest message, so it suits only what gets an
  // answer. Messages without one are sent with say below.
  const panel = async (fields: Readonly<Record<string, unknown>>) => {
    const before = extension.heard.length;
    extension.say({ panel: { id: "p", ...fields } });
    await vi.waitFor(() => expect(extension.heard.length).toBeGreaterThan(before), 10_000);
    return extension.heard.at(-1)?.panel;
  };
  const request = (method: string, params = {}) => ({
    message: { jsonrpc: "2.0", id: 1, method, params },
  });
  // The panel hasn't been opened yet, so its message is answered with closed.
  expect(await panel(request("chat.send"))).toEqual({ id: "p", closed: true });
  expect(await panel({ open: true })).toEqual({
    id: "p",
    opened: true,
    artifacts: "http://127.0.0.1:1/",
  });
  expect(await panel(request("settings.set"))).toMatchObject({
    message: {
      id: 1,
      error: { code: -32601, message: expect.stringMatching(/^settings.set: open/) },
    },
  });
  expect(await panel(request("panel.blob", { sha256: "a".repeat(64) }))).toMatchObject({
    message: { result: { mime: "text/plain", dataBase64: "aGVsbG8=" } },
  });
  // Too short and in capitals: the name is refused for its form, before readBlob is asked.
  expect(await panel(request("panel.blob", { sha256: "A" }))).toMatchObject({
    message: { error: { code: -32602 } },
  });
  const cancel = { jsonrpc: "2.0", method: "$/cancel", params: { id: 2 } };
  // Has no id and isn't a cancellation, so it is dropped without an answer and must be missing
  // from posted.
  extension.say({ panel: { id: "p", message: { jsonrpc: "2.0", method: "drop.it" } } });
  extension.say({ panel: { id: "p", message: cancel } });
  extension.say({ panel: { id: "p", ...request("chat.send") } });
  // Sent last, so the lines before it have been read when reveal is called. The session "a/b"
  // doesn't come through, while the settings do.
  extension.say({ panel: { id: "p", reveal: { session: "a/b", settings: "models" } } });
  await vi.waitFor(() => expect(reveal).toHaveBeenCalledWith({ settings: "models" }));
  expect(posted).toEqual([cancel, request("chat.send").message]);

  const long = { jsonrpc: "2.0", id: 1, result: "x".repeat(250_000) };
  const before = extension.heard.length;
  deliver(long);
  // Ends the link right after the long message, whose parts must all still arrive before closed.
  ended();
  await vi.waitFor(() => expect(extension.heard.at(-1)?.panel).toEqual({ id: "p", closed: true }));
  const parts = extension.heard
    .slice(before, -1)
    .map((message) => message.panel as { part: string });
  // The JSON around the text takes 36 characters, so 250,036 split by 120,000 leaves 10,036 for
  // the last part.
  expect(parts.map(({ part }) => part.length)).toEqual([120_000, 120_000, 10_036]);
  expect(parts.at(-1)).toMatchObject({ last: true });
  expect(JSON.parse(parts.map(({ part }) => part).join(""))).toEqual(long);
});
