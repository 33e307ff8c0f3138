import { createInterface } from "node:readline";
import { Writable } from "node:stream";

/** Asks in the terminal. Answers may also be piped in, a line for each question. */
export class Prompt {
  #isHidden = false;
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

  /** Null when nobody is there to answer. */
  async ask(question: string): Promise<string | null> {
    process.stdout.write(question);
    const { done, value } = await this.#answers.next();
    return done ? null : value;
  }

  /** What is typed isn't shown. */
  async askHidden(question: string): Promise<string | null> {
    this.#isHidden = true;
    const answer = await this.ask(question);
    this.#isHidden = false;
    process.stdout.write("\n");
    return answer;
  }

  close(): void {
    this.#lines.close();
  }
}
