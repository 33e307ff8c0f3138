/*
 * Runs a real link against a local WebSocket server and checks the frames that reach it. `start`
 * wires up that server, a shell script in the runner's place and stub services, and the tests play
 * the server's part with `send`. Incoming frames gather in `heard`, which `hears` empties, so it
 * checks what came since the last time. The link takes up frames in the order they arrive, hence
 * the pings after a silent step: a pong heard alone means that the step sent nothing.
 */
import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { trialFolder } from "@velmora/core/trial-folder";
import { helloOf } from "@velmora/core/workspaces/devices/trial-device";
import { deviceFromHeaders } from "@velmora/protocol/device-headers";
import { DeviceToServer, type ServerToDevice } from "@velmora/protocol/device-link";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { expect, onTestFinished, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { createDeviceLink } from "./device-link.ts";
import type { DeviceServices } from "./device-services.ts";
import { type LineEmitter, lineChannel } from "./line-emitter.ts";
import { Refusal } from "./refusal.ts";
import { trialSocketServer } from "./trial-socket-server.ts";

const until = <Result>(check: () => Result) => vi.waitFor(check, 10_000);

const device = { id: "6f0c1a52-0b8e-4f5e-9d5c-0d9b6b7f2a11", name: "Zoë’s", platform: "Linux" };
const mcp: DeviceStart = { kind: "mcp", connectorId: "c", command: "x", args: [], env: {} };

/** Tells its arguments and repeats its input; the line "end" ends it. */
const RUNNER = `#!/bin/sh
echo "$* $GIT_CEILING_DIRECTORIES"
while read -r line; do [ "$line" = end ] && exit; echo "$line"; done
`;

/** A link to a server that hears its frames, with services of which only these do something. */
async function start(given: Partial<DeviceServices> | null = {}, trusted: readonly string[] = []) {
  const runner = join(trialFolder(), "runner");
  writeFileSync(runner, RUNNER, { mode: 0o755 });
  const sockets: WebSocket[] = [];
  const heard: DeviceToServer[] = [];
  const devices: unknown[] = [];
  const server = await trialSocketServer((socket, { headers }) => {
    sockets.push(socket);
    devices.push([headers.authorization, deviceFromHeaders(headers)]);
    socket.on("message", (data) => heard.push(DeviceToServer.parse(JSON.parse(data.toString()))));
  });
  // Null stays null, for a computer that lends nothing. Such a link never sends a hello, so its
  // tests wait for the connection instead.
  const services: DeviceServices | null = given && {
    services: [],
    hello: async () => helloOf({}),
    allowImport: () => {},
    lendingChanged: async () => {},
    watchHome: () => () => {},
    scratchEnv: async () => null,
    request: async () => null,
    start: async () => lineChannel(() => {}),
    ...given,
  };
  const link = createDeviceLink({
    serverUrl: server.url,
    device,
    runner,
    trustedFolders: async () => trusted,
    services,
  });
  onTestFinished(() => link.close());
  return {
    server,
    link,
    sockets,
    devices,
    heard,
    send: (frame: ServerToDevice) => sockets.at(-1)?.send(JSON.stringify(frame)),
    // Sockets stay in the list after they close, so this counts the connections ever made; the
    // same number after a wait means that no new one came.
    connections: (count: number) => until(() => expect(sockets).toHaveLength(count)),
    hears: async (...frames: unknown[]) => {
      await until(() => expect(heard.length).toBeGreaterThanOrEqual(frames.length));
      // `toMatchObject` compares the lengths of arrays too, so a frame too many fails just as a
      // missing one does.
      expect(heard.splice(0)).toMatchObject(frames);
    },
  };
}

test("the link comes back after a break, unless the server refuses the sign-in", async () => {
  const { link, sockets, devices, hears, connections } = await start();
  link.setToken("one");
  await hears({ t: "hello", hello: helloOf({}) });
  expect(devices).toEqual([["Bearer one", device]]);
  sockets[0]?.terminate();
  await connections(2);
  await hears({ t: "hello" });
  sockets[1]?.close(4401);
  await new Promise((resolve) => sockets[1]?.on("close", resolve));
  await sleep(400);
  await connections(2);
  // A refused token may be given again, and `#isRefused` makes the link connect although the token
  // is the same.
  link.setToken("one");
  await connections(3);
  await hears({ t: "hello" });
  // This time the token wasn't refused, so the call returns early. A reconnect would send a hello,
  // but the next frame is the event.
  link.setToken("one");
  link.lendingChanged();
  await hears({ t: "event", event: "lending.changed" });
  link.setToken("two");
  await connections(4);
  expect(devices.at(-1)).toEqual(["Bearer two", device]);
  link.setToken(null);
  await sleep(400);
  await connections(4);
});

test("a server that falls silent is left after three rounds", async () => {
  // With just the interval faked, the test moves the watchdog by hand while `sleep` and the
  // retry's timeout run in real time.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const { link, sockets, hears, connections, send } = await start(null);
  link.setToken("one");
  await connections(1);
  // One message that takes long to arrive.
  for (const part of ['{"t"', ':"pi', 'ng"']) {
    // No message event fires before the last part, but the watchdog counts bytes and keeps the
    // connection. The pause lets the part arrive before the clock moves.
    sockets[0]?.send(part, { fin: false });
    await sleep(100);
    vi.advanceTimersByTime(20_000);
  }
  sockets[0]?.send("}");
  await hears({ t: "pong" });
  vi.advanceTimersByTime(20_000);
  send({ t: "ping" });
  await hears({ t: "pong" });
  vi.advanceTimersByTime(19_000);
  send({ t: "ping" });
  await hears({ t: "pong" });
  // A tick that finds new bytes sets the count to 1, and silent ones raise it to 2 and 3. That
  // exceeds `MISSED_PINGS`, so the link drops the socket and connects again.
  vi.advanceTimersByTime(30_000);
  await connections(2);
});

test("runners work in the folders that the person opened, wherever links lead", async () => {
  const machine = realpathSync(trialFolder());
  const [shop, scratch] = [join(machine, "shop"), join(machine, "scratch")];
  for (const folder of [join(shop, "src"), scratch]) mkdirSync(folder, { recursive: true });
  symlinkSync(join(shop, "src"), join(machine, "way-in"));
  symlinkSync(machine, join(shop, "way-out"));
  // How many more times the scratch folder is lent. Other folders use up no loan, since the
  // comparison before `loans--` fails for them.
  let loans = Number.POSITIVE_INFINITY;
  const scratchEnv = async (folder: string) =>
    folder === scratch && loans-- > 0 ? { GIT_CEILING_DIRECTORIES: machine } : null;
  const { link, heard, hears, send } = await start({ scratchEnv }, [shop]);
  link.setToken("one");
  await hears({ t: "hello" });

  send({ t: "open", channel: "a", root: join(machine, "way-in") });
  // The root is the resolved one, not `way-in`. The space at the end precedes an empty variable,
  // as a trusted folder gets no scratch environment.
  const args = `--stdio --root ${shop}/src `;
  await hears({ t: "opened", channel: "a" }, { t: "line", channel: "a", line: args });
  send({ t: "open", channel: "a", root: shop });
  send({ t: "line", channel: "a", line: "hello" });
  await hears({ t: "line", line: "hello" });
  send({ t: "line", channel: "a", line: "end" });
  await hears({ t: "closed", channel: "a", reason: "The runner stopped." });

  // The first leads out of the trusted folder once resolved; the other two don't exist, so
  // `realpath` fails and the folder is null. The reason names the root as it was sent.
  for (const root of [`${shop}/way-out`, `${shop}/none`, `${shop}2`]) {
    send({ t: "open", channel: "b", root });
    const reason = `${root} isn't a folder you opened in Zoë’s's desktop app.`;
    await hears({ t: "closed", channel: "b", reason });
  }
  send({ t: "open", channel: "c", root: scratch });
  const inScratch = `--stdio --root ${scratch} ${machine}`;
  await hears({ t: "opened", channel: "c" }, { t: "line", line: inScratch });
  send({ t: "close", channel: "c" });
  send({ t: "ping" });
  await hears({ t: "pong" });
  // Taken back while the runner begins.
  loans = 1;
  // The one loan goes to the check before the start. The check right after finds none left and
  // kills the runner, so other frames may precede `closed` and only the last is compared.
  send({ t: "open", channel: "d", root: scratch });
  await until(() => expect(heard.at(-1)).toMatchObject({ t: "closed", channel: "d" }));
});

test("a channel that the server closes early is never told of, and there are only so many", async () => {
  const channels: LineEmitter<string>[] = [];
  const killed = vi.fn();
  const ready = Promise.withResolvers<void>();
  const { link, heard, hears, send } = await start({
    start: async (_start, log) => {
      await ready.promise;
      log("x".repeat(10_000));
      const channel = lineChannel<string>(killed);
      channels.push(channel);
      return channel;
    },
  });
  link.setToken("one");
  await hears({ t: "hello" });
  const begin = (channel: string) => send({ t: "start", channel, service: mcp });
  begin("early");
  send({ t: "close", channel: "early" });
  send({ t: "ping" });
  await hears({ t: "pong" });
  // `start` goes on now, and its log line is still sent, cut from 10,000 characters to 8192. Then
  // `#run` finds the id gone from `#opening` and kills the channel unannounced.
  ready.resolve();
  await hears({ t: "log", line: "x".repeat(8192) });
  expect(killed).toHaveBeenCalledOnce();

  // Ids 0 to 47 fill the 48 places and 48 is turned away. That 47 still fits means the early
  // channel gave its place back.
  for (let id = 0; id <= 48; id += 1) begin(`${id}`);
  begin("0");
  const closed = () => heard.filter(({ t }) => t === "closed");
  const reason =
    "Zoë’s is already running 48 SSH workspaces, connectors and requests for the server.";
  await until(() => expect(closed()).toEqual([{ t: "closed", channel: "48", reason }]));
  await until(() => expect(channels).toHaveLength(49));
  // `channels[0]` is the early one, so this is channel `0`; its last line has to arrive before its
  // end is told.
  channels[1]?.emit("last");
  channels[1]?.end();
  await until(() => expect(closed()).toHaveLength(2));
  expect(heard.slice(-2)).toEqual([
    { t: "line", channel: "0", line: '"last"' },
    { t: "closed", channel: "0", reason: "The connection ended." },
  ]);
  link.setToken(null);
  // One kill for the early channel and 47 for those still running; channel `0` ended by itself.
  expect(killed).toHaveBeenCalledTimes(48);
});

test("a channel hears when the link has room for more", async () => {
  const channel = lineChannel<string>(() => {});
  const { link, sockets, hears, send } = await start({ start: async () => channel });
  link.setToken("one");
  await hears({ t: "hello" });
  send({ t: "start", channel: "a", service: mcp });
  await hears({ t: "opened" });
  // The server stops reading, so the 30 MB pile up and some `emit` calls stay unsettled. Cutting
  // the connection must settle them, or the channel would wait forever on a dead link.
  sockets[0]?.pause();
  let passed = 0;
  const lines = Array.from({ length: 30 }, () => "x".repeat(1_000_000));
  const all = Promise.all(lines.map((line) => channel.emit(line).then(() => passed++)));
  await sleep(200);
  expect(passed).toBeLessThan(lines.length);
  sockets[0]?.terminate();
  await all;
});

test("requests are answered over the connection that asked, with the reason when refused", async () => {
  const slow = Promise.withResolvers<string>();
  const { link, sockets, heard, hears, send, connections } = await start({
    request: async ({ op }) => {
      if (op === "home.scan") return slow.promise;
      if (op === "ssh.hosts") throw new Refusal("refused", "No.");
      // Not a `Refusal`, so its own code gives way to `failed`, and its message is cut to 2000
      // characters.
      throw Object.assign(new Error("x".repeat(3000)), { code: "ENOENT" });
    },
  });
  link.setToken("one");
  await hears({ t: "hello" });
  send({ t: "req", id: 1, request: { op: "ssh.hosts" } });
  await hears({ t: "res", id: 1, ok: false, code: "refused", error: "No." });
  send({ t: "req", id: 2, request: { op: "mcp.import" } });
  await hears({ t: "res", id: 2, ok: false, code: "failed", error: "x".repeat(2000) });
  send({ t: "req", id: 3, request: { op: "home.scan" } });
  send({ t: "ping" });
  await hears({ t: "pong" });
  sockets[0]?.terminate();
  await connections(2);
  await hears({ t: "hello" });
  // The answer belongs to the first connection, which is gone. On the second one id 3 could mean
  // another request, so nothing may be sent.
  slow.resolve("late");
  await sleep(50);
  expect(heard).toEqual([]);

  const bare = await start(null);
  bare.link.setToken("one");
  await bare.connections(1);
  bare.send({ t: "start", channel: "a", service: mcp });
  const reason = "Zoë’s's desktop app doesn't lend that.";
  await bare.hears({ t: "closed", channel: "a", reason });
  bare.send({ t: "req", id: 1, request: { op: "ssh.hosts" } });
  await bare.hears({ t: "res", id: 1, ok: false, code: "unsupported", error: reason });
});
