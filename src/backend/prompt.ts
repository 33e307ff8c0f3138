import { createInterface } from "node:readline";
import { Writable } from "node:stream";

/** Asks in the terminal. Answers may also be piped in, a line for each question. */
export class Prompt {
  #isHidden = false;
  #isOver = false;
  readonly #lines = createInterface({
    input: process.stdin,
    output: new Writable({
      write: (chunk, _encoding, done) => {
        if (!this.#isHidden) process.stdout.write(chunk);
        done();
      },
    }),
    terminal: process.stdin.isTTY === true,
  });
  // Reads ahead: lines that come together would otherwise be lost between two questions.
  readonly #answers = this.#lines[Symbol.asyncIterator]();

  constructor() {
    this.#lines.on("close", () => {
      this.#isOver = true;
    });
    // While it reads from a terminal, Ctrl-C only reaches it as a key.
    this.#lines.on("SIGINT", () => process.kill(process.pid, "SIGINT"));
  }

  /** Null when nobody is there to answer. */
  async ask(question: string, { hidden = false } = {}): Promise<string | null> {
    if (!this.#isOver) {
      this.#lines.setPrompt(question);
      this.#lines.prompt();
    }
    this.#isHidden = hidden;
    const { done, value } = await this.#answers.next();
    this.#isHidden = false;
    if (hidden) process.stdout.write("\n");
    return done ? null : value;
  }

  close(): void {
    this.#lines.close();
  }
}
