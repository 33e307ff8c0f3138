import { cutText, cutToEnd } from "../../cut-text.ts";

const MAX_OUTPUT_CHARS = 30_000;

/** What a command printed, without the middle when it is long, and notes on how it went. */
export function commandOutput(output: string, whenEmpty: string, notes: readonly string[]): string {
  const body = withoutMiddle(output).trimEnd() || whenEmpty;
  return `${body}\n\n${notes.join("\n")}`;
}

function withoutMiddle(output: string): string {
  if (output.length <= MAX_OUTPUT_CHARS) return output;
  const head = cutText(output, MAX_OUTPUT_CHARS / 2);
  const tail = cutToEnd(output, MAX_OUTPUT_CHARS / 2);
  const missing = output.length - head.length - tail.length;
  return `${head}\n[... ${missing} characters cut ...]\n${tail}`;
}
