/*
 * Tests `DeviceLinks` together with the links and channels beneath it, mostly on a faked clock
 * that each test moves on by hand. `add` attaches a trial device that introduces itself and
 * answers by its facts, while `addSilent` attaches one that only records the frames it gets and
 * speaks when the test does. With the silent one, the tests pin down to the millisecond when
 * waiting ends: for the hello, for an answer, for an opening and for a sign of life.
 */
import { realpathSync } from "node:fs";
import { NO_LENDING } from "@velmora/protocol/device-lending";
import type { DeviceToServer, ServerToDevice } from "@velmora/protocol/device-link";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { trialFolder } from "../../trial-folder.ts";
import { DeviceLinkError } from "../device-link-error.ts";
import { RunnerClient } from "../runner-client.ts";
import { type AttachOptions, DeviceLinks } from "./device-links.ts";
import { helloOf, type TrialDeviceFacts, trialDevice } from "./trial-device.ts";

beforeEach(() => {
  // Promises and `setImmediate` stay real, since the channel test waits for a real `setImmediate`
  // while the clock stands still.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
});
afterEach(() => {
  vi.useRealTimers();
});

function start() {
  const links = new DeviceLinks();
  const changes: string[] = [];
  links.onDevicesChanged((userId) => changes.push(userId));
  const add = (
    userId: string,
    deviceId: string,
    facts?: TrialDeviceFacts,
    options?: AttachOptions,
  ) => trialDevice((socket) => links.attach(userId, deviceId, socket, options), facts);

  /** A device that does only what the test says. */
  const addSilent = (deviceId = "laptop") => {
    const got: ServerToDevice[] = [];
    const socket = { isClosed: false, bytes: 0, send: (frame: ServerToDevice) => got.push(frame) };
    const close = () => {
      socket.isClosed = true;
    };
    const link = links.attach("ada", deviceId, {
      ...{ send: socket.send, close },
      // Read anew at each beat, so a test can raise `socket.bytes` while the link is running.
      receivedBytes: () => socket.bytes,
    });
    // Goes in as text, so each frame passes the same parsing and schema as a message from a real
    // socket.
    const send = (frame: DeviceToServer) => link.receive(JSON.stringify(frame));
    return { got, socket, link, send };
  };
  return { links, changes, add, addSilent };
}

const HTTP: DeviceStart = {
  kind: "http",
  target: "own",
  method: "GET",
  url: "http://127.0.0.1:1/",
  headers: {},
};
const LENT = { ...NO_LENDING, http: [{ id: "own", baseUrl: "http://127.0.0.1:1" }] };
const GONE = { code: "offline", message: "The device disconnected." };
const TOO_OLD = {
  code: "unsupported",
  message: "The desktop app on that computer is too old for this: update it, then try again.",
};

test("a runner on the person’s computer works in a folder that they trust, and in no other", async () => {
  // Nothing in this test moves the clock on, so faked timers would never fire.
  vi.useRealTimers();
  const { links, add } = start();
  const root = realpathSync(trialFolder());
  const device = add("ada", "laptop", { trusted: [root] });
  const runner = await RunnerClient.connect(await links.open("ada", "laptop", root));
  expect(runner.info.roots).toEqual([root]);
  await expect(links.open("ada", "laptop", "/")).rejects.toMatchObject({
    code: "refused",
    message: "/ isn't a folder you opened in the laptop's desktop app.",
  });
  device.disconnect();
  // No exit code crosses the link, so a runner lost with its device reports null for both.
  expect(await runner.exited).toEqual({ code: null, signal: null });
  await expect(links.open("ada", "laptop", root)).rejects.toMatchObject({
    code: "offline",
    message: "The device is not connected.",
  });
});

test("a device that never says what it is can run runners and nothing else", async () => {
  const { links, addSilent } = start();
  const { got, send } = addSilent();
  // Lending that comes before any hello is ignored, which is why the list below is still empty.
  send({ t: "event", event: "lending.changed", lending: LENT });
  const outcomes = Promise.allSettled([
    links.request("ada", "laptop", { op: "ssh.hosts" }),
    links.start("ada", "laptop", HTTP),
    links.ready("ada", "laptop"),
  ]);
  const opening = links.open("ada", "laptop", "/home/ada");
  // The wait for a hello lasts 3000 ms. One millisecond earlier, only the runner has been asked
  // for; the other three calls still wait to learn what the device can do.
  await vi.advanceTimersByTimeAsync(2999);
  expect(got).toMatchObject([{ t: "open", root: "/home/ada" }]);
  await vi.advanceTimersByTimeAsync(1);
  expect(await outcomes).toMatchObject([
    { reason: TOO_OLD },
    { reason: TOO_OLD },
    { value: { services: ["runner"], lending: { http: [] }, sep: "/" } },
  ]);
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const refused = expect(opening).rejects.toMatchObject({
    code: "refused",
    message: "The device did not answer.",
  });
  // With the 3000 ms already gone, 15 seconds have passed since the runner was asked for.
  await vi.advanceTimersByTimeAsync(12_000);
  await refused;
  // The device is told to close even though it never answered, or a runner that started late would
  // go on there unused.
  expect(got.at(-1)).toMatchObject({ t: "close" });
});

test("what a device offers and lends is known as it says it", async () => {
  const { links, changes, add } = start();
  const browser = add("ada", "chrome", {}, { only: ["browser"] });
  const laptop = add("ada", "laptop");
  const homes: string[][] = [];
  links.onHomeChanged((...home) => homes.push(home));
  expect((await links.ready("ada", "chrome"))?.services).toEqual(["browser"]);
  expect(links.lends("ada", "laptop", "computer")).toBe(true);
  expect(links.lendsAddress("ada", "laptop", "own")).toBe(false);
  // Forgets the changes from both hellos, so that only the new lending is counted.
  changes.length = 0;
  laptop.lend({ http: LENT.http });
  browser.send({ t: "event", event: "home.changed" });
  await Promise.resolve();
  expect(links.lendsAddress("ada", "laptop", "own")).toBe(true);
  expect(links.lendsAddress("bob", "laptop", "own")).toBe(false);
  // A changed home goes to its own listeners and isn't a change of devices, so "ada" appears once,
  // for the laptop's lending.
  expect([changes, homes]).toEqual([["ada"], [["ada", "chrome"]]]);
});

test("a device that comes again takes its own place, and what the first link carried ends", async () => {
  const { links, changes, add } = start();
  // Without an answer for `ssh.hosts`, the request stays open until the link itself ends.
  const first = add("ada", "laptop", { answers: {} });
  add("ada", "desktop");
  add("bob", "laptop");
  await links.ready("ada", "laptop");
  const asked = expect(links.request("ada", "laptop", { op: "ssh.hosts" })).rejects.toMatchObject(
    GONE,
  );
  await Promise.resolve();
  const second = add("ada", "laptop", { answers: { "ssh.hosts": () => ["build"] } });
  expect(first.isConnected).toBe(false);
  changes.length = 0;
  await asked;
  expect(changes).toEqual(["ada"]); // The second link's hello.
  // The laptop keeps its first place although its present link is younger than the desktop's. The
  // order matters to choices such as `computerDeviceFor`, which takes the first device that lends.
  expect(links.devices("ada")).toEqual(["laptop", "desktop"]);
  expect(await links.request("ada", "laptop", { op: "ssh.hosts" })).toEqual(["build"]);

  second.disconnect();
  await Promise.resolve();
  expect([links.online("ada", "laptop"), links.online("bob", "laptop")]).toEqual([false, true]);
});

test("a request waits for its own answer, and gives up after its time", async () => {
  const { links, addSilent } = start();
  const { got, send, link } = addSilent();
  const ask = () => links.request("ada", "laptop", { op: "ssh.hosts" }, 1000);
  const outcomes = Promise.allSettled([ask(), ask(), ask(), ask(), ask()]);
  // Its time begins when the device is asked, not while it is still introducing itself.
  await vi.advanceTimersByTimeAsync(2000);
  expect(got).toEqual([]);
  // The hello comes after 2000 ms, within the time allowed for it. Only now do the five requests
  // go out, and each one's 1000 ms begin.
  send({ t: "hello", hello: helloOf({ services: ["ssh"] }) });
  await vi.advanceTimersByTimeAsync(999);
  expect(got).toMatchObject([1, 2, 3, 4, 5].map((id) => ({ t: "req", id })));
  // Answers come out of order and are matched by their id alone.
  send({ t: "res", id: 3, ok: true, value: ["build"] });
  send({ t: "res", id: 2, ok: false, code: "refused", error: "Not from here." });
  // Without a code and an error, the failure gets the default ones.
  send({ t: "res", id: 1, ok: false });
  await vi.advanceTimersByTimeAsync(1);
  // Request 4 timed out a moment ago and is no longer on record, so its answer is dropped.
  send({ t: "res", id: 4, ok: true });
  link.receive("no JSON");
  const late = { code: "timeout", message: "The device did not answer." };
  expect(await outcomes).toEqual([
    { status: "rejected", reason: new DeviceLinkError("failed", "The device could not do that.") },
    { status: "rejected", reason: new DeviceLinkError("refused", "Not from here.") },
    { status: "fulfilled", value: ["build"] },
    { status: "rejected", reason: expect.objectContaining(late) },
    { status: "rejected", reason: expect.objectContaining(late) },
  ]);
});

test("a link is cut when its device gives no sign of life for three beats", async () => {
  const { links, addSilent } = start();
  const { socket, send, link } = addSilent();
  await vi.advanceTimersByTimeAsync(25_000);
  // Beats come every 10 seconds. The pings at 10 and 20 went unanswered, and this pong sets the
  // count back to 0. Those at 30 and 40 raise it to 2 again, so the beat at 50 cuts the link.
  send({ t: "pong" });
  await vi.advanceTimersByTimeAsync(24_999);
  // What it can't have meant doesn't count.
  link.receive('{"t":"pong?"}');
  expect([socket.isClosed, links.online("ada", "laptop")]).toEqual([false, true]);
  await vi.advanceTimersByTimeAsync(1);
  // This socket's `close` only sets a flag and nobody reports its end, so the link must have ended
  // itself.
  expect([socket.isClosed, links.online("ada", "laptop")]).toEqual([true, false]);
});

test("a large message that takes long to arrive doesn’t cut the link", async () => {
  const { addSilent } = start();
  const { socket } = addSilent();
  for (let beat = 0; beat < 10; beat++) {
    // No whole message ever arrives here. The growing byte count alone resets the unanswered pings
    // at each beat, so the count never gets past 1.
    socket.bytes += 100_000;
    await vi.advanceTimersByTimeAsync(10_000);
  }
  expect(socket.isClosed).toBe(false);
  // One ping is still unanswered from the loop. The next beat makes it two, and the one after that
  // cuts the link.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(socket.isClosed).toBe(true);
});

test("a channel brings what came early, and ends once from either side", async () => {
  const { links, addSilent } = start();
  const { got, send } = addSilent();
  send({ t: "hello", hello: helloOf({}) });
  const logs: string[] = [];
  const begin = async (signal?: AbortSignal) => {
    const opening = links.start("ada", "laptop", HTTP, {
      signal,
      onLog: (line) => logs.push(line),
    });
    // Lets the pending promises run, so that the `start` frame is out and the random id of its
    // channel can be read from it.
    await new Promise(setImmediate);
    const frame = got.at(-1);
    // The opening is wrapped in an object because an async function that returned the promise
    // itself would wait for it.
    return { opening, channel: frame?.t === "start" ? frame.channel : "" };
  };

  const { opening, channel } = await begin();
  send({ t: "opened", channel });
  // Nobody listens yet, so this line is kept until `onLine` hands it over, ahead of "2".
  send({ t: "line", channel, line: "1" });
  send({ t: "log", channel, line: "hm" });
  const open = await opening;
  const lines: string[] = [];
  open.onLine((line) => lines.push(line));
  send({ t: "line", channel, line: "2" });
  open.send("3");
  open.kill();
  // After the first `kill` the channel has ended: this line is dropped, and the second `kill`
  // sends no further `close`.
  open.send("4");
  open.kill();
  expect(await open.closed).toEqual({ code: null, signal: null });
  expect([lines, logs]).toEqual([["1", "2"], ["hm"]]);
  expect(got.slice(1)).toEqual([
    { t: "line", channel, line: "3" },
    { t: "close", channel },
  ]);

  const refused = await begin();
  send({ t: "closed", channel: refused.channel, reason: "Not lent." });
  await expect(refused.opening).rejects.toMatchObject({ code: "refused", message: "Not lent." });

  const stop = new AbortController();
  const given = await begin(stop.signal);
  stop.abort(new Error("Never mind."));
  // Too late: the abort has already removed the channel, so the opening still fails with the
  // signal's own reason.
  send({ t: "opened", channel: given.channel });
  await expect(given.opening).rejects.toThrow("Never mind.");
  expect(got.at(-1)).toEqual({ t: "close", channel: given.channel });
});

test("the links of an ended sign-in close, and no others", async () => {
  const { links, add } = start();
  const [own, other, without] = [
    add("ada", "laptop", {}, { signInId: "s1" }),
    add("ada", "desktop", {}, { signInId: "s2" }),
    add("ada", "old"),
  ];
  // The condition would also hold for a link without a sign-in, yet "old" stays connected: such
  // links aren't closed this way.
  links.closeSignedOut((signInId, userId) => userId === "ada" && signInId !== "s2");
  expect([own, other, without].map(({ isConnected }) => isConnected)).toEqual([false, true, true]);
  links.close("ada", "old");
  links.closeAll();
  await Promise.resolve();
  expect(links.devices("ada")).toEqual([]);
});
