/*
 * Measures what the model adapter and the request scheduler cost, by asking the same scripted
 * server through them and through a bare fetch. withServer starts that server as a child process
 * and hands each figure the scheduled adapter together with the raw chat URL. askAdapter and
 * askBare both pass a source of pieces to timesOf, which splits the reading into the wait for the
 * first piece and the rest. The text of the message, "long" or "short", decides which scripted
 * reply is sent.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { plainHttpFetch } from "@velmora/core/http/plain-http-fetch";
import type { ModelAdapter } from "@velmora/core/providers/model-adapter";
import { defaultLimits, serverName } from "@velmora/core/providers/model-server";
import { createOpenAICompatibleAdapter } from "@velmora/core/providers/openai-compatible/openai-compatible-adapter";
import { RequestScheduler } from "@velmora/core/providers/scheduler/request-scheduler";
import { chatRequest, provider, trialDeps } from "@velmora/core/providers/trial-provider";
import { madeMessage } from "@velmora/core/sessions/made-message";
import type { Figure } from "./figure.ts";

/** The scripted server sends the pieces of a short text one by one, as models do. */
const SHORT_TEXT = { text: "word ".repeat(1000), pieces: 5 };
/**
 * Keep this a multiple of 1,000: the script repeats the text of 1,000 words PIECES / 1000 = 50
 * times, and Array throws on a fractional length.
 */
const PIECES = 50_000;
const ROUNDS = 10;
const SHORT_REPLIES = 200;

const script = {
  rules: [
    { match: { last: "long" }, reply: Array(PIECES / 1000).fill(SHORT_TEXT) },
    { reply: [{ text: "Hello" }] },
  ],
};

const plainFetch = plainHttpFetch(fetch);

/** The server is a process of its own, so that its work isn't measured. */
async function withServer<Result>(
  measure: (adapter: ModelAdapter, chatUrl: string) => Promise<Result>,
): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), "providers-bench-"));
  const scriptPath = join(folder, "script.json");
  writeFileSync(scriptPath, JSON.stringify(script));
  const program = fileURLToPath(import.meta.resolve("@velmora/testkit/model-server/main"));
  const server = spawn(process.execPath, [program, "--script", scriptPath]);
  try {
    const [line] = await once(server.stdout, "data");
    // The first chunk of output is parsed as a whole, so the server has to print its JSON with the
    // address before anything else.
    const baseUrl = `${JSON.parse(String(line)).address}/openai-compatible`;
    const deps = { ...trialDeps, fetch: plainFetch };
    const adapter = createOpenAICompatibleAdapter(provider("openai-compatible", baseUrl), deps);
    const limits = defaultLimits(baseUrl);
    // The scheduler wraps the adapter here so that its work counts in the figures too.
    const scheduled = new RequestScheduler().wrap(adapter, serverName(baseUrl), () => limits);
    return await measure(scheduled, `${baseUrl}/v1/chat/completions`);
  } finally {
    // Runs also when the measurement throws, so that no child process or script folder stays
    // behind.
    server.kill();
    rmSync(folder, { recursive: true });
  }
}

interface ReadTimes {
  /** Milliseconds until the first piece. */
  readonly first: number;
  /** Milliseconds from the first piece to the end. */
  readonly rest: number;
}

async function timesOf(pieces: () => AsyncIterable<unknown>): Promise<ReadTimes> {
  const start = performance.now();
  let first: number | undefined;
  // Only the first piece sets `first`, but the loop reads on to the end. Pieces at 12, 13 and 20
  // ms, with the end at 20, give first 12 and rest 8.
  for await (const _ of pieces()) first ??= performance.now() - start;
  if (first === undefined) throw new Error("Nothing came.");
  return { first, rest: performance.now() - start - first };
}

function askAdapter(adapter: ModelAdapter, text: string): Promise<ReadTimes> {
  const request = chatRequest({ messages: [madeMessage("user", text)] });
  return timesOf(() => adapter.stream(request));
}

function askBare(url: string, text: string): Promise<ReadTimes> {
  const messages = [{ role: "user", content: text }];
  const body = JSON.stringify({ model: "scripted", stream: true, messages });
  // The fetch begins only when timesOf asks for the first piece, after its clock has started, so
  // the request itself counts in `first`. What comes out are raw chunks of bytes, with no parsing.
  return timesOf(async function* () {
    const response = await plainFetch(url, { method: "POST", body });
    if (response.body) yield* response.body;
  });
}

export const figures: readonly Figure[] = [
  {
    name: "providers: pieces of a reply",
    unit: "per s",
    aim: 0.5,
    better: "higher",
    measure: () =>
      withServer(async (adapter, url) => {
        const best = { ours: Number.POSITIVE_INFINITY, bare: Number.POSITIVE_INFINITY };
        for (let round = 0; round < ROUNDS; round++) {
          best.ours = Math.min(best.ours, (await askAdapter(adapter, "long")).rest);
          best.bare = Math.min(best.bare, (await askBare(url, "long")).rest);
        }
        // 50,000 pieces in 250 ms give 200,000 per second. The ratio has our time below the line,
        // so that higher is better here too: 125 ms bare against 250 ms gives 0.5.
        return { value: (PIECES * 1000) / best.ours, ratio: best.bare / best.ours };
      }),
  },
  {
    name: "providers: time added to the first piece",
    unit: "ms",
    better: "lower",
    measure: () =>
      withServer(async (adapter, url) => {
        const ours: number[] = [];
        const bare: number[] = [];
        for (let reply = 0; reply < SHORT_REPLIES; reply++) {
          ours.push((await askAdapter(adapter, "short")).first);
          bare.push((await askBare(url, "short")).first);
        }
        return { value: median(ours) - median(bare), ratio: median(ours) / median(bare) };
      }),
  },
];

/**
 * Sorts a copy and takes the middle. Of 200 values that is index 100, the upper of the two middle
 * ones, without averaging; an empty list gives NaN.
 */
function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
