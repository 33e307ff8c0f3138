import { contextUsage, requestSize } from "../packages/core/src/agent/context/context-size.ts";
import { keepRecentScreenshots } from "../packages/core/src/agent/context/recent-images.ts";
import { capToolResults } from "../packages/core/src/agent/context/shrink-history.ts";
import { runTurn } from "../packages/core/src/agent/turn/run-turn.ts";
import {
  callsTool,
  personSays,
  scriptedTurn,
} from "../packages/core/src/agent/turn/scripted-turn.ts";
import type { Figure } from "./figure.ts";

const SHORT = 200;
const LONG = 2_000;
const STEPS = 5;
const ROUNDS = 20;

/**
 * Milliseconds that one step takes in a conversation of so many messages: its history is read,
 * shrunk, measured and written out for the model, whose reply calls a tool.
 */
async function stepTime(messageCount: number): Promise<number> {
  let word = 0;
  const turn = await scriptedTurn([() => callsTool("Echo", { text: `${++word}` })]);
  const { repo, sessionId, options } = turn;
  let parentId = (await repo.getRow(sessionId))?.headMessageId ?? null;
  for (let index = 1; index < messageCount; index++) {
    const message = { ...personSays(sessionId, "word ".repeat(200)), parentId };
    await repo.insertMessage(message);
    parentId = message.id;
  }

  const prepare = async () => {
    const stored = await repo.history(sessionId);
    const messages = capToolResults(keepRecentScreenshots(stored, 3), 100_000);
    const size = requestSize(options.system, options.tools, messages);
    contextUsage(size, messages, {
      model: options.model.ref,
      charsPerToken: 4,
      limit: 1_000_000,
      threshold: 850_000,
    });
    JSON.stringify(messages);
    return { messages, maxOutputTokens: 1_000 };
  };
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Each round goes on from the same message, so that the conversation stays as long as it was.
    await repo.update(sessionId, { headMessageId: parentId });
    const start = performance.now();
    const { error } = await runTurn({ ...options, prepare, maxSteps: STEPS });
    if (error?.code !== "max_steps") throw new Error(`The turn ended early: ${error?.message}`);
    times.push((performance.now() - start) / STEPS);
  }
  return Math.min(...times);
}

export const figures: readonly Figure[] = [
  {
    name: "turn: a step in a conversation of 2,000 messages",
    unit: "ms",
    better: "lower",
    // Its growth against that of the messages sent, from a conversation of 200.
    aim: 1,
    measure: async () => {
      // The first conversation also pays for compiling the code.
      await stepTime(SHORT);
      const short = await stepTime(SHORT);
      const long = await stepTime(LONG);
      return { value: long, ratio: long / short / (LONG / SHORT) };
    },
  },
];
