import type { Readable } from "node:stream";

/** Cuts a stream at its "\n" bytes; a line may be many megabytes long and come in small pieces. */
export function readLines(input: Readable, onLine: (line: string) => void): void {
  let open: Buffer[] = [];
  input.on("data", (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf("\n"); end !== -1; end = chunk.indexOf("\n", start)) {
      const last = chunk.subarray(start, end);
      const line = open.length ? Buffer.concat([...open, last]) : last;
      open = [];
      start = end + 1;
      if (line.length > 0) onLine(line.toString("utf8"));
    }
    if (start < chunk.length) open.push(chunk.subarray(start));
  });
}
