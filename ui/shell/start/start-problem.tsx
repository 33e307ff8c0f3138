/*
 * Tells the person why the local backend is not running and lets them start it again from here.
 * The button runs tryAgain, which goes through the desktop bridge, and two pieces of state hold
 * the attempt under way and the last failure.
 */
import type { LinkProblem } from "@velmora/protocol/connection";
import { useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { desktopBridge } from "../../client/platform.ts";
import { Button } from "../../kit/button.tsx";
import { CopyDiagnosticsButton } from "../../kit/copy-diagnostics-button.tsx";
import { ErrorText } from "./error-text.tsx";

/** This computer's own backend can't start, for instance because the disk is full. */
export function StartProblem({ problem }: { problem: LinkProblem }) {
  const [isStarting, setIsStarting] = useState(false);
  const [error, setError] = useState<string>();

  // Only the catch sets isStarting back: a start that works ends with a reload, and the button
  // stays loading until then.
  const tryAgain = async () => {
    setIsStarting(true);
    // Takes the earlier message away, so that an old failure doesn't stand beside a new attempt.
    setError(undefined);
    try {
      // Starts the backend anew; then the window reloads.
      await desktopBridge?.connection.set({ mode: "local" });
    } catch (failure) {
      setError(describeError(failure).message);
      setIsStarting(false);
    }
  };

  return (
    <div role="alert" className="app-no-drag flex max-w-112 flex-col items-center gap-2">
      <h1 className="text-lg font-name">Velmora can’t start</h1>
      <p className="text-secondary">{problem.message}</p>
      <div className="mt-2 flex flex-wrap justify-center gap-2">
        <Button variant="primary" loading={isStarting} onClick={() => void tryAgain()}>
          Try again
        </Button>
        <CopyDiagnosticsButton />
      </div>
      <ErrorText message={error} />
    </div>
  );
}
