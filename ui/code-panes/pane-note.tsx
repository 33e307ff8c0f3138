/*
 * Holds the shared error and loading notices of the panes.
 */
import { describeError } from "../client/describe-error.ts";
import { Spinner } from "../kit/spinner.tsx";

/**
 * Accepts any thrown value, since describeError turns it into a message; line breaks in it are
 * kept.
 */
export function PaneError({ error }: { error: unknown }) {
  return (
    <p role="alert" className="px-3 py-2 whitespace-pre-wrap text-danger-text">
      {describeError(error).message}
    </p>
  );
}

export function PaneLoading({ label }: { label: string }) {
  return (
    <div className="p-3 text-muted">
      <Spinner label={label} />
    </div>
  );
}
