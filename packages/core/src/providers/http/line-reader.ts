export interface SplitText {
  readonly lines: string[];
  /** The line that isn't whole yet. */
  readonly rest: string;
}

/** Lines end with "\n", "\r\n" or a lone "\r". */
function splitLines(text: string, final: boolean): SplitText {
  // The last "\r" may be the first half of a "\r\n".
  const held = !final && text.endsWith("\r") ? "\r" : "";
  const lines = text.slice(0, text.length - held.length).split(/\r\n?|\n/);
  const rest = (lines.pop() ?? "") + held;
  if (!final || rest === "") return { lines, rest };
  return { lines: [...lines, rest], rest: "" };
}

/** Images also come within a line. What is longer comes from a broken server, and may never end. */
const LONGEST_LINE = 100_000_000;

/**
 * The lines of a response while it arrives, those that come together in one list: an asynchronous
 * step for each would take longer than reading it. Ending the sequence early closes the connection.
 */
export async function* readLines(
  body: ReadableStream<Uint8Array>,
  signal?: AbortSignal,
): AsyncGenerator<readonly string[], void, undefined> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let exhausted = false;
  const close = () => void reader.cancel().catch(() => {});
  // A body that isn't tied to the signal would keep a pending read waiting for its next piece.
  signal?.addEventListener("abort", close, { once: true });
  try {
    // A long line comes in many pieces: joining them at each arrival would be quadratic.
    let open: string[] = [];
    let openChars = 0;
    for (;;) {
      signal?.throwIfAborted();
      const { done, value } = await reader.read();
      signal?.throwIfAborted();
      const text = decoder.decode(value, { stream: !done });
      const endedInReturn = open.at(-1)?.endsWith("\r") ?? false;
      if (text) open.push(text);
      openChars += text.length;
      if (openChars > LONGEST_LINE) throw new Error("The server sent a line without an end.");
      if (done || endedInReturn || /[\r\n]/.test(text)) {
        const { lines, rest } = splitLines(open.join(""), done);
        open = rest ? [rest] : [];
        openChars = rest.length;
        if (lines.length > 0) yield lines;
      }
      if (done) break;
    }
    exhausted = true;
  } finally {
    signal?.removeEventListener("abort", close);
    if (!exhausted) close();
    reader.releaseLock();
  }
}
