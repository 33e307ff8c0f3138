import { lazy, Suspense, useEffect } from "react";
import { reportRequested } from "../../client/report-requests.ts";
import { openReportDialog } from "./open-report-dialog.ts";
import { useReportStore } from "./report-store.ts";

const ReportDialog = lazy(() => import("./report-dialog.tsx"));

/** Mounted once for the window; the dialog is loaded when it is first opened. */
export function ReportDialogHost() {
  const opens = useReportStore((store) => store.opens);
  useEffect(() => reportRequested.on((kind) => void openReportDialog(kind)), []);
  if (opens === 0) return null;
  return (
    <Suspense>
      <ReportDialog key={opens} />
    </Suspense>
  );
}
