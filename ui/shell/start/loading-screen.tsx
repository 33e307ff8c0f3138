/*
 * Fills the window while the gate has no answer yet, drawing on the connection and problem kept
 * there. A problem replaces the spinner only for a local backend. With a server address the
 * spinner stays, and ServerProgress below it tells the problem.
 */
import { useAppearance } from "../../client/use-appearance.ts";
import { Spinner } from "../../kit/spinner.tsx";
import { useGate } from "./gate.ts";
import { ServerProgress } from "./server-progress.tsx";
import { StartProblem } from "./start-problem.tsx";

/** Until the backend has said who is here. */
export function LoadingScreen() {
  useAppearance();
  const { connection, problem } = useGate();
  const isLocal = connection?.mode === "local";
  // Undefined in a browser, where connection is null: then only "Loading" shows.
  const server = connection?.serverUrl;
  return (
    <main className="app-drag flex h-dvh flex-col items-center justify-center gap-4 px-4 text-center wrap-anywhere">
      {isLocal && problem ? (
        <StartProblem problem={problem} />
      ) : (
        <Spinner size="md" label={server ? `Connecting to ${server}` : "Loading"} />
      )}
      {server && <ServerProgress server={server} problem={problem} />}
    </main>
  );
}
