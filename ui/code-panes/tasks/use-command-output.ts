/*
 * Collects a task's output by asking for whatever came after the last known offset, once a second
 * while the server says it is running. A hidden window stops the chain, and the visibility event
 * starts it again.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { useEffect, useRef, useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";

const pollMs = 1000;
const keptCharacters = 100_000;

interface CommandOutput {
  readonly text: string;
  readonly truncated: boolean;
  readonly error: string | null;
}

/** What a background command prints, read on while it runs and the window is seen. */
export function useCommandOutput(sessionId: string, { id: taskId, status }: BackgroundTask) {
  const [output, setOutput] = useState<CommandOutput>({ text: "", truncated: false, error: null });
  // A ref, so that moving it renders nothing and the last read, after running turns false,
  // continues from the same place.
  const offset = useRef(0);
  const running = status === "running";
  // biome-ignore lint/correctness/useExhaustiveDependencies: its end brings the last output
  useEffect(() => {
    let stopped = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const read = async () => {
      if (document.hidden) return;
      try {
        const since = offset.current;
        const next = await rpcClient.call("tasks.output", { sessionId, taskId, since });
        if (stopped) return;
        offset.current = next.offset;
        // Keeps the newest 100,000 characters: 99,990 held plus 30 new drops the oldest 20. Once
        // truncated is true it stays so.
        setOutput(({ text, truncated }) => ({
          text: (text + next.output).slice(-keptCharacters),
          truncated: truncated || next.truncated,
          error: null,
        }));
        if (next.running) timer = setTimeout(read, pollMs);
      } catch (failure) {
        // The text read so far stays beside the error, which the next successful read clears.
        if (!stopped) setOutput((before) => ({ ...before, error: describeError(failure).message }));
      }
    };
    const readAgain = () => {
      clearTimeout(timer);
      void read();
    };
    void read();
    document.addEventListener("visibilitychange", readAgain);
    return () => {
      stopped = true;
      clearTimeout(timer);
      document.removeEventListener("visibilitychange", readAgain);
    };
  }, [sessionId, taskId, running]);
  return output;
}
