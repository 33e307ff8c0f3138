import { lazy, Suspense } from "react";
import { useReportStore } from "./report-store.ts";

const ReportDialog = lazy(() => import("./report-dialog.tsx"));

/** Mounted once for the window; the dialog is loaded when it is first opened. */
export function ReportDialogHost() {
  const opens = useReportStore((store) => store.opens);
  if (opens === 0) return null;
  return (
    <Suspense>
      <ReportDialog key={opens} />
    </Suspense>
  );
}
