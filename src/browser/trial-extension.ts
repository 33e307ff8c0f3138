import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { onTestFinished, vi } from "vitest";
import { FrameReader, frame } from "./host/frames.ts";

type Message = Readonly<Record<string, unknown>>;

/**
 * For tests: the browser extension, connected as a browser connects it. The browser reads the
 * manifest and starts the host that it names; `answer` does what the app asks for.
 */
export class TrialExtension {
  readonly heard: Message[] = [];
  readonly #host: ChildProcess;

  private constructor(host: ChildProcess, answer: (method: string, params: Message) => unknown) {
    this.#host = host;
    const frames = new FrameReader((json) => {
      const message = JSON.parse(json);
      this.heard.push(message);
      if (message.method) void this.#answer(message, answer);
    });
    host.stdout?.on("data", (bytes: Buffer) => frames.push(bytes));
    onTestFinished(() => void host.kill());
  }

  static async connect(
    /** Where its browser looks for hosts. */
    hosts: string,
    hello: Message,
    answer: (method: string, params: Message) => unknown = () => ({}),
  ): Promise<TrialExtension> {
    const manifest = await readFile(join(hosts, "dev.velmora.browser.json"), "utf8");
    const {
      path,
      allowed_origins: [origin],
    } = JSON.parse(manifest);
    const host = spawn(path, [origin], { stdio: ["pipe", "pipe", "inherit"] });
    const extension = new TrialExtension(host, answer);
    extension.say({ hello: { protocol: 1, extensionVersion: "0.2.0", ...hello } });
    return extension;
  }

  say(message: Message): void {
    // Browsers may send it in several lines.
    this.#host.stdin?.write(frame(JSON.stringify(message, null, 2)));
  }

  /** The first message with this field that comes, or has come. */
  async hears(field: string): Promise<Message> {
    return await vi.waitFor(() => {
      const found = this.heard.find((message) => field in message);
      if (!found) throw new Error(`Nothing with ${field} has come.`);
      return found;
    }, 10_000);
  }

  async close(): Promise<number> {
    const ended = once(this.#host, "exit");
    this.#host.stdin?.end();
    const [code] = await ended;
    return code;
  }

  async #answer({ id, method, params }: Message, answer: (m: string, p: Message) => unknown) {
    try {
      const result = await answer(String(method), params as Message);
      // Undefined: this one never answers.
      if (result !== undefined) this.say({ id, result });
    } catch (error) {
      this.say({ id, error: (error as Error).message });
    }
  }
}
