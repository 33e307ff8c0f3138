import type { ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";

/** How many of the latest calls are remembered. */
const REPEAT_WINDOW = 60;
const REPEAT_NUDGE = 6;
export const REPEAT_STOP = 15;

/** Tools that are meant to be called again with the same input. */
const POLLING: readonly string[] = ["BashOutput", "TaskStop", "AskUser", "TodoWrite"];

const SIGNATURE_CHARS = 400;

/** Notices when a model makes the same call over and over and gets the same result each time. */
export class RepetitionGuard {
  readonly #recent: string[] = [];

  /**
   * Takes in the calls of one step and answers how often the most repeated one was made. To a result
   * that came for the sixth time, it adds a note that tells the model to do something else.
   */
  review(calls: readonly ToolCallPart[], results: readonly ToolResultPart[]): number {
    let most = 0;
    for (const [index, call] of calls.entries()) {
      const result = results[index];
      if (!result || POLLING.includes(call.name)) continue;
      const count = this.#count(signature(call, result));
      if (count === REPEAT_NUDGE) result.content.push({ type: "text", text: NUDGE });
      most = Math.max(most, count);
    }
    return most;
  }

  #count(signature: string): number {
    this.#recent.push(signature);
    if (this.#recent.length > REPEAT_WINDOW) this.#recent.shift();
    return this.#recent.filter((recent) => recent === signature).length;
  }
}

const NUDGE = `Note: this is the ${REPEAT_NUDGE}th time this exact call was made with the same result. Repeating it won't change anything: take a different approach, or tell the person what is blocking you.`;

function signature(call: ToolCallPart, { content, isError }: ToolResultPart): string {
  const text = content.map((item) => (item.type === "text" ? item.text : "[image]")).join("\n");
  // By their content: two screenshots of one page are different results when the page has changed.
  const images = content.flatMap((item) => (item.type === "image" ? item.blob : []));
  const fields = [
    call.name,
    JSON.stringify(call.input ?? null),
    isError ? "E" : "O",
    text.slice(0, SIGNATURE_CHARS),
    ...images,
  ];
  return fields.join("\0");
}
