import { LineSplitter } from "../line-splitter.ts";
import { rec } from "../loose-values.ts";
import type { StartProcess } from "./start-process.ts";

const KEPT_ERROR_CHARS = 2_000;

export interface CliListener {
  /** Told of each JSON line; what it throws counts as an unreadable line. */
  readonly onLine: (line: Readonly<Record<string, unknown>>) => void;
  readonly onUnreadable?: (error: unknown) => void;
  /**
   * Told once, why it ended and what it wrote last about an error.
   * @param failure when it couldn't run at all
   */
  readonly onEnd: (why: string, lastError: string, failure?: Error) => void;
}

/** The running program, which speaks JSON lines both ways. */
export class CliProcess {
  readonly #child: ReturnType<StartProcess>;
  #over = false;
  #errors = "";

  constructor(child: ReturnType<StartProcess>, { onLine, onUnreadable, onEnd }: CliListener) {
    this.#child = child;
    // It may end while a line is on its way to it; `onEnd` tells that.
    child.stdin.on("error", () => {});
    const lines = new LineSplitter((line) => {
      if (this.#over || line.trim() === "") return;
      try {
        onLine(rec(JSON.parse(line)));
      } catch (error) {
        onUnreadable?.(error);
      }
    });
    child.stdout.setEncoding("utf8").on("data", (text: string) => lines.push(text));
    child.stderr.setEncoding("utf8").on("data", (text: string) => {
      this.#errors = (this.#errors + text).slice(-KEPT_ERROR_CHARS);
    });
    const ended = (why: string, failure?: Error) => {
      if (this.#over) return;
      this.#over = true;
      onEnd(why, this.#errors.trim().split("\n").at(-1) ?? "", failure);
    };
    child.on("error", (error) => ended(error.message, error));
    child.once("close", (code) => ended(`exit code ${code ?? "none"}`));
  }

  write(message: object): void {
    this.#child.stdin.write(`${JSON.stringify(message)}\n`);
  }

  /** From now on nothing is heard of it. */
  end(): void {
    this.#over = true;
    this.#child.stdin.end();
    this.#child.kill();
  }
}
