/*
 * Shows how a connection test stands: a spinner while it runs, a message if the test itself
 * failed, or the status it brought back. A finished test can still report a server that couldn't
 * be reached, which `Outcome` shows in red.
 */
import type { ProviderStatus } from "@velmora/protocol/models";
import { pluralCount } from "../../../client/plural-count.ts";
import { Notice } from "../../../kit/notice.tsx";
import { Spinner } from "../../../kit/spinner.tsx";
import type { Trial } from "../use-trial.ts";

/** What came of trying a server out. */
export function ProviderTestStatus({ test }: { test: Trial<{ status: ProviderStatus }> }) {
  // The live region stays in place between phases, so screen readers announce what appears in it.
  return (
    <div aria-live="polite" className="empty:hidden">
      {test.phase === "running" && (
        <p className="flex items-center gap-2 text-muted">
          <Spinner /> Testing the connection…
        </p>
      )}
      {test.phase === "failed" && <Notice tone="danger">{test.message}</Notice>}
      {test.phase === "done" && <Outcome status={test.result.status} />}
    </div>
  );
}

/**
 * Warnings are listed for good and bad outcomes alike. Their text is the React key, so it should
 * differ within one status.
 */
function Outcome({ status }: { status: ProviderStatus }) {
  return (
    <>
      <Notice tone={status.ok ? "success" : "danger"}>
        {status.ok ? connectedSummary(status) : status.error || "Could not connect."}
      </Notice>
      {status.warnings.map((warning) => (
        <p key={warning} className="mt-1.5 text-sm text-warning-text">
          {warning}
        </p>
      ))}
    </>
  );
}

function connectedSummary({ modelCount, latencyMs }: ProviderStatus): string {
  const parts = ["Connected", pluralCount(modelCount, "model")];
  // Compares with null so that 0 ms is still shown; 41.6 becomes "42 ms".
  if (latencyMs !== null) parts.push(`${Math.round(latencyMs)} ms`);
  return parts.join(" · ");
}
