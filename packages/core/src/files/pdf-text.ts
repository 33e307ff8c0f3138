import { once } from "node:events";
import { Worker } from "node:worker_threads";

export interface PdfRequest {
  readonly bytes: Uint8Array;
  readonly maxChars: number;
}

export type PdfAnswer = { readonly text: string } | { readonly error: string };

export interface PdfLimits {
  readonly ms: number;
  /** How much the process may grow meanwhile, in bytes. */
  readonly memory: number;
}

const LIMITS: PdfLimits = { ms: 30_000, memory: 1_024 * 1024 * 1024 };
const LOOK_MS = 100;
const MAX_AT_ONCE = 4;

let reading = 0;
const waiting: (() => void)[] = [];

/**
 * The text of a PDF's pages, each under a line with its number. Once there is more than `maxChars`,
 * further pages aren't read. Each reading has a thread of its own: a file that was made to take years
 * or all memory ends alone.
 */
export async function pdfText(
  bytes: Uint8Array,
  maxChars = Number.POSITIVE_INFINITY,
  limits = LIMITS,
): Promise<string> {
  while (reading >= MAX_AT_ONCE) await new Promise<void>((resolve) => waiting.push(resolve));
  reading++;
  try {
    return await readApart({ bytes, maxChars }, limits);
  } finally {
    reading--;
    waiting.shift()?.();
  }
}

async function readApart(request: PdfRequest, { ms, memory }: PdfLimits): Promise<string> {
  const worker = new Worker(new URL("./pdf-worker.ts", import.meta.url), {
    workerData: request,
    resourceLimits: { maxOldGenerationSizeMb: memory / (1024 * 1024) },
  });
  const stop = new AbortController();
  const tooMuch = (what: string) =>
    stop.abort(new Error(`This PDF takes too much ${what} to read.`));
  const time = setTimeout(() => tooMuch("time"), ms);
  // The worker's own limit leaves out the buffers into which packed contents are unpacked.
  const before = process.memoryUsage.rss();
  const look = setInterval(() => {
    if (process.memoryUsage.rss() - before > memory) tooMuch("memory");
  }, LOOK_MS);
  try {
    const [answer] = (await once(worker, "message", { signal: stop.signal })) as [PdfAnswer];
    if ("error" in answer) throw new Error(answer.error);
    return answer.text;
  } catch (error) {
    throw stop.signal.aborted ? stop.signal.reason : error;
  } finally {
    clearTimeout(time);
    clearInterval(look);
    await worker.terminate();
  }
}
