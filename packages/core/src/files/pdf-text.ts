import { inWorker, WorkerOutgrown } from "../in-worker.ts";
import { Slots } from "../slots.ts";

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

const readings = new Slots(4);

/**
 * The text of a PDF's pages, each under a line with its number. Once there is more than `maxChars`,
 * further pages aren't read. Each reading has a thread of its own: a file that was made to take years
 * or all memory ends alone.
 */
export async function pdfText(
  bytes: Uint8Array,
  maxChars = Number.POSITIVE_INFINITY,
  { ms, memory }: PdfLimits = LIMITS,
): Promise<string> {
  const program = new URL("./pdf-worker.ts", import.meta.url);
  const request: PdfRequest = { bytes, maxChars };
  const answer = (await readings
    .run(() => inWorker(program, request, ms, { maxGrowth: memory }))
    .catch((error) => {
      throw error instanceof WorkerOutgrown ? tooMuch("memory") : error;
    })) as PdfAnswer | undefined;
  if (!answer) throw tooMuch("time");
  if ("error" in answer) throw new Error(answer.error);
  return answer.text;
}

const tooMuch = (what: "memory" | "time") => new Error(`This PDF takes too much ${what} to read.`);
