import { escapeForSummary, leaveOut } from "./summary-transcript.ts";

/** Tokens of the window kept for the words around the transcript. */
const PROMPT_MARGIN_TOKENS = 512;
const LEAST_BUDGET_CHARS = 1_000;
const MAX_ROUNDS = 6;

/** The model that writes a summary. */
export interface Summarizer {
  readonly contextLength: number;
  readonly charsPerToken: number;
  /** Answers a text; fails with the provider's message. */
  complete(text: string, maxOutputTokens: number): Promise<string>;
}

/**
 * Has a transcript summarized, given as one block for each message. One that is too long for the
 * model goes in parts, whose summaries are then merged in as many rounds as it takes. `state` goes
 * with every request that writes a final text. A `scale` below 1 uses less of the window.
 */
export async function summarize(
  summarizer: Summarizer,
  blocks: readonly string[],
  state: string,
  maxOutputTokens: number,
  scale = 1,
): Promise<string> {
  const stateBlock = state && `<state>\n${escapeForSummary(state)}\n</state>\n\n`;
  const room = summarizer.contextLength - maxOutputTokens - PROMPT_MARGIN_TOKENS;
  const budget = Math.floor(room * summarizer.charsPerToken * scale) - stateBlock.length;
  if (budget < LEAST_BUDGET_CHARS) {
    throw new Error("The summarizing model’s context window is too small.");
  }
  const ask = (text: string) => summarizer.complete(text, maxOutputTokens);

  const chunks = pack(blocks, budget);
  if (chunks.length <= 1) {
    const transcript = `<transcript>\n${chunks.join("")}\n</transcript>`;
    return ask(`${transcript}\n\n${stateBlock}Write the summary now.`);
  }

  let partials = await oneByOne(chunks, (chunk, index) => {
    const part = index + 1;
    const of = chunks.length;
    const transcript = `<transcript part="${part}" of="${of}">\n${chunk}\n</transcript>`;
    return ask(
      `${transcript}\n\nThis is part ${part} of ${of} of the conversation, oldest first. Summarize this part.`,
    );
  });
  for (let round = 0; round < MAX_ROUNDS && partials.length > 1; round++) {
    const wrapped = partials.map(
      (partial, index) => `<summary part="${index + 1}">\n${escapeForSummary(partial)}\n</summary>`,
    );
    const groups = pack(wrapped, budget);
    if (groups.length >= partials.length) break;
    partials = await oneByOne(groups, (group) =>
      ask(
        `<partial-summaries>\n${group}\n</partial-summaries>\n\n${stateBlock}Merge these summaries of consecutive parts of one conversation into one summary.`,
      ),
    );
  }
  const [summary, ...more] = partials;
  if (summary === undefined || more.length > 0) {
    throw new Error("The partial summaries are too long to merge.");
  }
  return summary;
}

/** Puts as many blocks together as fit, a blank line apart. A block that is too long is cut. */
export function pack(blocks: readonly string[], maxChars: number): string[] {
  const chunks: string[] = [];
  let chunk = "";
  for (const block of blocks.map((text) => leaveOut(text, maxChars))) {
    if (chunk && chunk.length + 2 + block.length > maxChars) {
      chunks.push(chunk);
      chunk = "";
    }
    chunk = chunk ? `${chunk}\n\n${block}` : block;
  }
  return chunk ? [...chunks, chunk] : chunks;
}

async function oneByOne(
  texts: readonly string[],
  task: (text: string, index: number) => Promise<string>,
): Promise<string[]> {
  const answers: string[] = [];
  for (const [index, text] of texts.entries()) answers.push(await task(text, index));
  return answers;
}
