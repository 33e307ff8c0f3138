/*
 * Runs a program as an MCP server and limits what it may write. The log is attached on
 * construction, before the program starts; the watch on standard output needs the started process.
 * A flood there kills the program and leaves the reason in `failure`, while a flood on standard
 * error only pauses the log.
 */
import { ChildProcess } from "node:child_process";
import {
  StdioClientTransport,
  type StdioServerParameters,
} from "@modelcontextprotocol/client/stdio";
import { LineSplitter } from "../line-splitter.ts";
import { FLOODED, FloodWatch } from "./flood-watch.ts";

/** Speaks with a program over its standard streams, until it writes without end. */
export class ProgramTransport extends StdioClientTransport {
  /** Why the program was ended. */
  failure: string | undefined;
  readonly #log: (line: string) => void;

  constructor(program: Omit<StdioServerParameters, "stderr">, log: (line: string) => void) {
    super({ ...program, stderr: "pipe" });
    this.#log = log;
    this.#keepLog();
  }

  override async start(): Promise<void> {
    await super.start();
    const program: unknown = Reflect.get(this, "_process");
    if (!(program instanceof ChildProcess)) return;
    const { stdout } = program;
    const watch = new FloodWatch();
    // Goes ahead of the listener that the base class added on start, so a flood is noticed before
    // its bytes are parsed.
    stdout?.prependListener("data", (bytes: Uint8Array) => {
      if (this.failure || !watch.isFlooded(bytes)) return;
      this.failure = FLOODED;
      this.#log(FLOODED);
      stdout.removeAllListeners("data").destroy();
      program.kill("SIGKILL");
    });
  }

  #keepLog(): void {
    const decoder = new TextDecoder();
    const lines = new LineSplitter(this.#log);
    const watch = new FloodWatch();
    let isFlooded = false;
    this.stderr?.on("data", (bytes: Uint8Array) => {
      const wasFlooded = isFlooded;
      isFlooded = watch.isFlooded(bytes);
      // Streaming holds back a character that is split between two chunks until its remaining
      // bytes arrive.
      if (!isFlooded) lines.push(decoder.decode(bytes, { stream: true }));
      else if (!wasFlooded) this.#log("It logs more than can be kept.");
    });
    this.stderr?.on("end", () => lines.end());
  }
}
