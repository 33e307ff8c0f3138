/*
 * Plays the device's end of a link inside the test process. Frames from the server arrive through
 * the `send` of the socket given to `connect`, are parsed by `receive` and go to `answer` for
 * requests or `run` for channels; replies go back through `link.receive`. Both directions pass
 * through a microtask. `channels` holds what is running, and `lending` is shared by the greeting,
 * the changes and the address checks, so they agree.
 */
import { join, sep } from "node:path";
import { type DeviceLending, NO_LENDING } from "@velmora/protocol/device-lending";
import {
  type DeviceHello,
  type DeviceToServer,
  ServerToDevice,
} from "@velmora/protocol/device-link";
import type { DeviceRequest } from "@velmora/protocol/device-request";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { onTestFinished } from "vitest";
import { LentAddresses } from "../../../../../src/remote/addresses/lent-addresses.ts";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { plainHttpFetch } from "../../http/plain-http-fetch.ts";
import { messageOf } from "../../message-of.ts";
import { trialFolder } from "../../trial-folder.ts";
import { DeviceLinkError } from "../device-link-error.ts";
import type { AttachedDevice, DeviceSocket } from "../device-socket.ts";
import type { LineChannel } from "../line-channel.ts";
import { hostRunnerBinary, spawnRunner } from "../runner-client.ts";

/**
 * Ties each answer to the request type of its own `op`; an operation may be left out.
 */
type Answers = {
  readonly [Op in DeviceRequest["op"]]?: (
    request: Extract<DeviceRequest, { op: Op }>,
  ) => unknown | Promise<unknown>;
};

export interface TrialDeviceFacts {
  /** With null it never says what it is. */
  readonly hello?: Partial<DeviceHello> | null;
  /**
   * Laid over `NO_LENDING`, so what isn't given isn't lent.
   */
  readonly lending?: Partial<DeviceLending>;
  /** What it answers to requests, by their `op`. A thrown `DeviceLinkError` is a refusal. */
  readonly answers?: Answers;
  /** The folders in which the server may run the real runner. */
  readonly trusted?: readonly string[];
  /** Runs what needs more than this computer: SSH hosts and connectors. */
  readonly start?: (service: DeviceStart, log: (line: string) => void) => LineChannel;
}

export interface TrialDevice {
  /** What the server sent, without its pings. */
  readonly got: ServerToDevice[];
  /** Sends anything, also what no device would. */
  send(frame: DeviceToServer | string): void;
  /**
   * Replaces whole fields: a new `http` list takes the place of the old one instead of adding to
   * it.
   */
  lend(lending: Partial<DeviceLending>): void;
  /** The connection breaks. */
  disconnect(): void;
  readonly isConnected: boolean;
}

/**
 * For tests: a person's computer with the desktop app, which serves what it lends for real and
 * refuses the rest. `connect` attaches it: `trialDevice((socket) => links.attach("ada", "laptop", socket))`.
 */
export function trialDevice(
  connect: (socket: DeviceSocket) => AttachedDevice,
  facts: TrialDeviceFacts = {},
): TrialDevice {
  const got: ServerToDevice[] = [];
  const channels = new Map<string, LineChannel>();
  let lending = { ...NO_LENDING, ...facts.lending };
  let isConnected = true;
  const addresses = new LentAddresses({
    deviceName: "Laptop",
    // Read anew at each call, so a later `lend` counts for these addresses too.
    lending: async () => lending,
    fetch: plainHttpFetch(fetch),
  });

  const disconnect = () => {
    // The link, the test and the end of the test can all ask for this; only the first does
    // anything.
    if (!isConnected) return;
    isConnected = false;
    for (const channel of channels.values()) channel.kill();
    // Deferred, so the link isn't told that it closed from within its own call to `close`.
    queueMicrotask(() => link.closed());
  };
  const send = (frame: DeviceToServer | string) => {
    const text = typeof frame === "string" ? frame : JSON.stringify(frame);
    // Waiting also lets `connect` return first: until then `link` has no value.
    queueMicrotask(() => link.receive(text));
  };
  const link = connect({
    send: (frame) => {
      // As over a real connection: as text, and not within the sender's own call.
      const text = JSON.stringify(frame);
      // `receive` is defined further down, so a frame sent while attaching must wait. The check
      // drops frames that were still under way when the connection broke.
      queueMicrotask(() => isConnected && receive(text));
    },
    close: disconnect,
    receivedBytes: () => 0,
  });
  // Also ends the channels, so no runner outlives its test.
  onTestFinished(disconnect);

  const receive = (text: string) => {
    const frame = ServerToDevice.safeParse(JSON.parse(text)).data;
    // Frames that the protocol doesn't know are ignored.
    if (!frame) return;
    if (frame.t !== "ping") got.push(frame);
    switch (frame.t) {
      case "ping":
        return send({ t: "pong" });
      case "req":
        // Not awaited: a slow answer doesn't hold up the frames after it.
        return void answer(frame.id, frame.request);
      case "open":
        return void run(frame.channel, () => runner(frame.root));
      case "start":
        return void run(frame.channel, (log) => start(frame.service, log));
      case "line":
        return channels.get(frame.channel)?.send(frame.line);
      case "close":
        // Sends no reply itself; `run` is waiting for the channel to close and reports it then.
        return channels.get(frame.channel)?.kill();
    }
  };

  const answer = async (id: number, request: DeviceRequest) => {
    // Each answer takes the request of its own name, which the compiler can't follow here.
    const reply = facts.answers?.[request.op] as ((request: DeviceRequest) => unknown) | undefined;
    // Without an answer nothing goes back, so the request stays open on the server's side, as with
    // a device that hangs.
    if (!reply) return;
    try {
      send({ t: "res", id, ok: true, value: await reply(request) });
    } catch (error) {
      // Only these two codes pass through. Any other error, even a `DeviceLinkError` with the code
      // `offline`, is reported as `failed`.
      const isRefusal =
        error instanceof DeviceLinkError && /^(refused|unsupported)$/.test(error.code);
      const code = isRefusal ? (error.code as "refused" | "unsupported") : "failed";
      send({ t: "res", id, ok: false, code, error: messageOf(error) });
    }
  };

  const run = async (
    id: string,
    begin: (log: (line: string) => void) => LineChannel | Promise<LineChannel>,
  ) => {
    try {
      const channel = await begin((line) => send({ t: "log", channel: id, line }));
      // Kept before `opened` is sent, so the server's first line finds its channel.
      channels.set(id, channel);
      send({ t: "opened", channel: id });
      // Listens only after `opened` has been sent, as a channel may hand over waiting lines at
      // once and they must not overtake it.
      channel.onLine((line) => send({ t: "line", channel: id, line }));
      await channel.closed;
      channels.delete(id);
      send({ t: "closed", channel: id, reason: "It ended." });
    } catch (error) {
      // A `begin` that fails ends up here, so the server gets `closed` without ever getting
      // `opened`.
      send({ t: "closed", channel: id, reason: messageOf(error) });
    }
  };

  const runner = async (root: string): Promise<LineChannel> => {
    // The separator at the end keeps siblings out: with /home/ada trusted, /home/ada/work and
    // /home/ada itself pass, but /home/adam doesn't.
    const isTrusted = facts.trusted?.some((folder) =>
      `${root}${sep}`.startsWith(`${folder}${sep}`),
    );
    if (!isTrusted)
      throw new Error(`${root} isn't a folder you opened in the laptop's desktop app.`);
    const builds = join(trialFolder(), "builds");
    await buildRunner(builds);
    return spawnRunner({ binaryPath: hostRunnerBinary(builds), roots: [root] });
  };

  const start = async (service: DeviceStart, log: (line: string) => void): Promise<LineChannel> => {
    // When given, this takes over every kind of service, `http` and `ws` included.
    if (facts.start) return facts.start(service, log);
    if (service.kind === "http") return addresses.http(service);
    if (service.kind === "ws") return addresses.ws(service);
    throw new Error("The laptop doesn't run that.");
  };

  // `lending` comes after the given facts, so a `lending` inside `hello` has no effect; it belongs
  // in `facts.lending`.
  if (facts.hello !== null) send({ t: "hello", hello: helloOf({ ...facts.hello, lending }) });

  return {
    got,
    send,
    lend: (change) => {
      lending = { ...lending, ...change };
      send({ t: "event", event: "lending.changed", lending });
    },
    disconnect,
    // A getter, because a plain property would keep the value from when the device was made.
    get isConnected() {
      return isConnected;
    },
  };
}

/**
 * A complete greeting that offers many services but lends nothing; whatever `facts` holds replaces
 * the default.
 */
export function helloOf(facts: Partial<DeviceHello>): DeviceHello {
  return {
    protocol: 2,
    app: "1.0.0",
    services: ["runner", "scratch", "ssh", "http", "ws", "mcp", "home", "computer", "browser"],
    lending: NO_LENDING,
    home: "/home/ada",
    sep: "/",
    os: "linux",
    arch: "x64",
    ...facts,
  };
}
