import { realpath } from "node:fs/promises";
import { cutText } from "@velmora/core/cut-text";
import { pathOps } from "@velmora/core/fs/path-ops";
import { messageOf } from "@velmora/core/message-of";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import { spawnRunner } from "@velmora/core/workspaces/runner-client";
import type { DeviceToServer } from "@velmora/protocol/device-link";
import type { DeviceStart } from "@velmora/protocol/device-start";
import type { DeviceLinkOptions } from "./device-link.ts";
import { lendsNothing } from "./refusal.ts";

/** Channels of any kind with which no further runner is started. */
const MAX_RUNNERS = 32;
/** Channels for anything but runners. */
const MAX_STARTED = 48;
const MAX_REASON_CHARS = 500;
const MAX_LOG_CHARS = 8192;

/** Settles when the frame is on its way. */
type Answer = (frame: DeviceToServer) => Promise<void>;

type ChannelsDeps = Omit<DeviceLinkOptions, "serverUrl">;

/** What runs here for the server. It ends with the connection over which the server asked for it. */
export class DeviceChannels {
  readonly #deps: ChannelsDeps;
  readonly #running = new Map<string, LineChannel>();
  /** Those that the server still waits for. */
  readonly #opening = new Set<string>();
  /** The runners in scratch folders, with these. */
  readonly #scratch = new Map<LineChannel, string>();
  #started = 0;

  constructor(deps: ChannelsDeps) {
    this.#deps = deps;
  }

  /** Opens a runner in a folder. */
  async open(id: string, root: string, answer: Answer): Promise<void> {
    await this.#run(id, answer, "The runner stopped.", () => this.#runner(root));
  }

  async start(id: string, service: DeviceStart, answer: Answer): Promise<void> {
    const log = (line: string) =>
      answer({ t: "log", channel: id, line: cutText(line, MAX_LOG_CHARS) });
    await this.#run(id, answer, "The connection ended.", () => this.#service(service, log));
  }

  /** A channel that isn't open takes nothing. */
  send(id: string, line: string): void {
    this.#running.get(id)?.send(line);
  }

  close(id: string): void {
    const channel = this.#running.get(id);
    this.#opening.delete(id);
    this.#running.delete(id);
    channel?.kill();
  }

  killAll(): void {
    for (const id of [...this.#running.keys(), ...this.#opening]) this.close(id);
  }

  /** Ends the runners in scratch folders once those aren't lent any more. */
  async lendingChanged(): Promise<void> {
    await Promise.all([...this.#scratch.keys()].map((runner) => this.#endTakenBack(runner)));
  }

  async #endTakenBack(runner: LineChannel): Promise<void> {
    const folder = this.#scratch.get(runner);
    if (folder && !(await this.#deps.services?.scratchEnv(folder))) runner.kill();
  }

  async #run(
    id: string,
    answer: Answer,
    endReason: string,
    begin: () => Promise<LineChannel>,
  ): Promise<void> {
    if (this.#running.has(id) || this.#opening.has(id)) return;
    this.#opening.add(id);
    let channel: LineChannel;
    try {
      channel = await begin();
    } catch (error) {
      const reason = cutText(messageOf(error), MAX_REASON_CHARS);
      if (this.#opening.delete(id)) answer({ t: "closed", channel: id, reason });
      return;
    }
    if (!this.#opening.delete(id)) {
      // The server doesn't want it any more.
      channel.kill();
      return;
    }
    this.#running.set(id, channel);
    answer({ t: "opened", channel: id });
    channel.onLine(async (line) => {
      if (this.#running.get(id) === channel) await answer({ t: "line", channel: id, line });
    });
    await channel.closed;
    if (this.#running.get(id) !== channel) return;
    this.#running.delete(id);
    answer({ t: "closed", channel: id, reason: endReason });
  }

  async #runner(root: string): Promise<LineChannel> {
    const { runner, device, trustedFolders, services } = this.#deps;
    if (!runner) throw new Error(`${device.name} has no runner build for this platform.`);
    if (this.#running.size >= MAX_RUNNERS) {
      throw new Error(`${device.name} is already running ${MAX_RUNNERS} workspaces.`);
    }
    // A link inside a trusted folder may lead anywhere.
    const folder = await realpath(root).catch(() => null);
    const trusted = await trustedFolders();
    const isTrusted = folder !== null && trusted.some((each) => pathOps().within(folder, each));
    const scratchEnv = isTrusted || folder === null ? null : await services?.scratchEnv(folder);
    if (folder === null || !(isTrusted || scratchEnv)) {
      throw new Error(`${root} isn't a folder you opened in ${device.name}'s desktop app.`);
    }
    const start = { binaryPath: runner, roots: [folder] };
    if (!scratchEnv) return spawnRunner(start);
    const channel = spawnRunner({ ...start, env: { ...process.env, ...scratchEnv } });
    this.#scratch.set(channel, folder);
    void channel.closed.then(() => this.#scratch.delete(channel));
    // The folder may have been taken back while this began.
    void this.#endTakenBack(channel);
    return channel;
  }

  async #service(service: DeviceStart, log: (line: string) => void): Promise<LineChannel> {
    const { services, device } = this.#deps;
    if (!services) throw new Error(lendsNothing(device.name));
    if (this.#started >= MAX_STARTED) {
      throw new Error(
        `${device.name} is already running ${MAX_STARTED} SSH workspaces, connectors and requests for the server.`,
      );
    }
    this.#started += 1;
    const ended = () => {
      this.#started -= 1;
    };
    try {
      const channel = await services.start(service, log);
      void channel.closed.then(ended);
      return channel;
    } catch (error) {
      ended();
      throw error;
    }
  }
}
