import type { Readable } from "node:stream";
import { StringDecoder } from "node:string_decoder";
import type { RunnerContext } from "../context.ts";
import type { Methods } from "../methods.ts";
import { processEnd } from "./process-end.ts";
import { startProcess } from "./start-process.ts";

/** Enough for the longest diffs that are shown. */
const MAX_STREAM_BYTES = 8 * 1024 * 1024;

export function processMethods({ roots, sessions, env }: RunnerContext): Methods<"proc.exec"> {
  return {
    "proc.exec": async ({ argv, cwd = ".", timeoutMs, env: added, stdin }, signal) => {
      const place = await roots.place(cwd);
      const child = await startProcess(sessions, argv, {
        cwd: place.real,
        env: { ...env, ...added },
        stdio: [stdin === undefined ? "ignore" : "pipe", "pipe", "pipe"],
      });
      child.stdin?.end(stdin);
      const stdout = keepStart(child.stdout);
      const stderr = keepStart(child.stderr);
      const { exitCode, timedOut } = await processEnd({
        child,
        outputs: [child.stdout, child.stderr].filter((stream) => stream !== null),
        timeoutMs,
        signal,
        kill: child.killAll,
      });
      return { exitCode, stdout: stdout(), stderr: stderr(), timedOut };
    },
  };
}

/** Reads all of a stream, so that its writer can go on, and returns the text of its first part. */
function keepStart(stream: Readable | null): () => string {
  const kept: Buffer[] = [];
  let bytes = 0;
  stream?.on("data", (chunk: Buffer) => {
    if (bytes < MAX_STREAM_BYTES) kept.push(chunk.subarray(0, MAX_STREAM_BYTES - bytes));
    bytes += chunk.length;
  });
  return () => {
    const all = Buffer.concat(kept);
    // Where the text was cut, the decoder leaves out half a character.
    return bytes > MAX_STREAM_BYTES ? new StringDecoder("utf8").write(all) : all.toString("utf8");
  };
}
