/*
 * Confirms that a report was sent and shows its id with a button to copy it. The wording follows
 * the kind in the receipt, and the button says "Copied" for a moment after a successful copy.
 */
import { Check, Copy } from "lucide-react";
import { useEffect, useState } from "react";
import { copyText } from "../../client/copy-text.ts";
import { Button } from "../../kit/button.tsx";
import { DialogClose, DialogFooter } from "../../kit/dialog.tsx";
import { Icon } from "../../kit/icon.tsx";
import { REPORT_TEXTS } from "./report-texts.ts";
import type { SentReport } from "./use-report.ts";

/** Thanks, with the number by which the report can be found. */
export function ReportSent({ receipt: { id, kind } }: { receipt: SentReport }) {
  // Takes the result of `copyText`, so a copy that answers false leaves the button at "Copy".
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    // No timer is needed until something was copied.
    if (!copied) return;
    // A second click while `copied` is true changes no state and so doesn't restart the timer:
    // after clicks at 0 and 1000 ms the label still goes back at about 1500.
    const timer = setTimeout(() => setCopied(false), 1500);
    // Also runs when the dialog closes early, so no timer is left behind.
    return () => clearTimeout(timer);
  }, [copied]);
  return (
    <>
      <div role="status" className="flex items-center gap-3">
        <span className="grid size-9 shrink-0 place-items-center rounded-full bg-success-subtle text-success-text">
          <Icon icon={Check} size="md" />
        </span>
        <p>{REPORT_TEXTS[kind].sent} It goes straight to the Velmora developer.</p>
      </div>
      <div className="mt-4 flex items-center gap-2 rounded-lg border border-border px-3.5 py-2">
        <span className="text-muted">{kind === "issue" ? "Report" : "Request"}</span>
        <code className="min-w-0 flex-1 truncate font-mono select-text">{id}</code>
        <Button
          size="sm"
          leadingIcon={copied ? Check : Copy}
          onClick={async () => setCopied(await copyText(id))}
        >
          {copied ? "Copied" : "Copy"}
        </Button>
      </div>
      <p className="mt-2 text-sm text-muted">
        Mention it if you write about this anywhere else, so the two can be matched.
      </p>
      <DialogFooter>
        <DialogClose
          render={
            <Button variant="primary" autoFocus>
              Done
            </Button>
          }
        />
      </DialogFooter>
    </>
  );
}
