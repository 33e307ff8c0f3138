/*
 * Runs a connection check and keeps its phase for display. A counter numbers each change of what
 * is shown, and a finished check may show its result only if the number is still its own.
 */
import type { ProviderStatus } from "@velmora/protocol/models";
import { useRef, useState } from "react";
import { describeError } from "../../../client/describe-error.ts";

export type ConnectionTest =
  | { phase: "idle" | "testing" }
  | { phase: "done"; status: ProviderStatus }
  | { phase: "failed"; message: string };

/** Tries a server out. An answer counts only until the next try, or until what was tried changes. */
export function useConnectionTest() {
  const [test, setTest] = useState<ConnectionTest>({ phase: "idle" });
  const current = useRef(0);

  const show = (next: ConnectionTest) => {
    current.current++;
    setTest(next);
  };
  const run = async (check: () => Promise<{ status: ProviderStatus }>) => {
    show({ phase: "testing" });
    // Read after show has raised the counter; read earlier, it would never match and each result
    // would be dropped.
    const mine = current.current;
    const result = await check().then(
      ({ status }): ConnectionTest => ({ phase: "done", status }),
      (error): ConnectionTest => ({ phase: "failed", message: describeError(error).message }),
    );
    if (mine === current.current) setTest(result);
  };
  return {
    test,
    run,
    reset: () => show({ phase: "idle" }),
    fail: (message: string) => show({ phase: "failed", message }),
  };
}
