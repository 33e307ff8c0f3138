/*
 * Runs a GitHub device sign-in: `start` gets a code and stores it in `running`, which sets off an
 * effect that polls until the answer is no longer pending. Cancelling, unmounting or a new
 * `running` aborts that effect's signal, and late answers are then dropped.
 */
import { useEffect, useState } from "react";
import { describeError } from "./describe-error.ts";
import { gitHubConnected } from "./github-queries.ts";
import { rpcClient } from "./rpc-client.ts";

/** A sign-in that the person approves on GitHub with a code. */
export interface GitHubSignIn {
  readonly flowId: string;
  readonly userCode: string;
  readonly verificationUri: string;
  readonly interval: number;
}

const pause = (seconds: number, signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, seconds * 1000);
    // After an abort the promise never settles, so the loop stays at its `await` and polls no
    // more.
    signal.addEventListener("abort", () => clearTimeout(timer), { once: true });
  });

/** Waits for GitHub's word on the code. An answer that comes after the end is for nobody. */
async function followSignIn({ flowId, interval }: GitHubSignIn, signal: AbortSignal) {
  let wait = interval;
  for (;;) {
    await pause(wait, signal);
    const answer = await rpcClient.call("github.devicePoll", { flowId });
    if (signal.aborted || answer.status !== "pending") return answer;
    // The backend can change the pace: if it answers with 10 after an interval of 5, each later
    // wait is 10 seconds until it names another.
    wait = answer.interval ?? wait;
  }
}

export function useGitHubSignIn() {
  const [running, setRunning] = useState<GitHubSignIn | null>(null);
  const [starting, setStarting] = useState(false);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    if (!running) return;
    const end = new AbortController();
    const finish = (problem: string | null) => {
      // A failure that arrives after a cancel must not show an error or end a newer sign-in.
      if (end.signal.aborted) return;
      setRunning(null);
      setError(problem);
    };
    followSignIn(running, end.signal).then(
      ({ status, login }) => {
        if (end.signal.aborted) return;
        if (status === "connected") gitHubConnected(login);
        if (status === "connected") finish(null);
        else if (status === "denied") finish("GitHub sign-in was denied.");
        else finish("The code expired. Start again for a new one.");
      },
      (failure: unknown) => finish(describeError(failure).message),
    );
    return () => end.abort();
  }, [running]);

  const start = async () => {
    setError(null);
    setStarting(true);
    try {
      setRunning(await rpcClient.call("github.deviceStart", {}));
    } catch (failure) {
      setError(describeError(failure).message);
    }
    setStarting(false);
  };

  // Clearing `running` makes the effect clean up, which aborts the polling.
  return { running, starting, error, start, cancel: () => setRunning(null) };
}
