/*
 * Shows one recorded request in a dialog: its address, outcome, timing, size, headers and any
 * error response. The parent owns the choice, and a request that isn't null is what opens the
 * dialog. RequestDetail turns the record into rows and hands the longer texts to Block.
 */
import type { InspectedRequest } from "@velmora/protocol/usage";
import { Fragment, type ReactNode } from "react";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import { requestTitle } from "./request-texts.ts";

interface RequestDialogProps {
  /** Null while none is shown. */
  request: InspectedRequest | null;
  /**
   * Has to set the request to null, or the dialog stays open.
   */
  onClose: () => void;
}

export function RequestDialog({ request, onClose }: RequestDialogProps) {
  return (
    <DialogRoot open={request !== null} onOpenChange={(open) => !open && onClose()}>
      {request && (
        <Dialog
          title={<span className="wrap-anywhere">{requestTitle(request)}</span>}
          description={new Date(request.at).toLocaleString()}
          width={640}
        >
          <RequestDetail request={request} />
        </Dialog>
      )}
    </DialogRoot>
  );
}

function RequestDetail({ request }: { request: InspectedRequest }) {
  const { url, status, error, ms, requestBytes, requestHeaders, errorBody } = request;
  // An error outranks a status, and a null status without an error reads "No answer". The terms
  // also serve as React keys, so no two rows may share one.
  const facts: (readonly [string, string])[] = [
    ["Address", url],
    ["Status", error ?? (status === null ? "No answer" : String(status))],
  ];
  // Time and size get a row only when known. The test is for null, so a value of 0 still shows.
  if (ms !== null) facts.push(["Answered after", `${ms} ms`]);
  if (requestBytes !== null) facts.push(["Request size", `${requestBytes.toLocaleString()} bytes`]);
  const headers = Object.entries(requestHeaders).map(([name, value]) => `${name}: ${value}`);
  return (
    <div className="flex max-h-[60vh] flex-col gap-4 overflow-y-auto">
      <dl className="grid grid-cols-[max-content_1fr] gap-x-4 gap-y-1">
        {facts.map(([term, value]) => (
          <Fragment key={term}>
            <dt className="text-muted">{term}</dt>
            <dd className="wrap-anywhere">{value}</dd>
          </Fragment>
        ))}
      </dl>
      <Block title="Request headers">{headers.join("\n") || "(none)"}</Block>
      {errorBody && <Block title="Response">{errorBody}</Block>}
    </div>
  );
}

/**
 * A titled block of preformatted text. It keeps the line breaks that join the headers, and wraps
 * long lines instead of widening the dialog.
 */
function Block({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3 className="mb-1.5 font-name">{title}</h3>
      <pre className="rounded-md bg-code-background px-3 py-2.5 font-mono text-sm whitespace-pre-wrap wrap-anywhere">
        {children}
      </pre>
    </section>
  );
}
