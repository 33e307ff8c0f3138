import { createSignal } from "./signal.ts";

export interface ReportRequest {
  readonly kind: "issue" | "feature";
  /** Begins with a picture of the window, where that can be taken. */
  readonly capture: boolean;
}

/** Whoever shows the report dialog listens here. */
export const reportRequested = createSignal<ReportRequest>();

export const openReportDialog = (kind: ReportRequest["kind"], { capture = false } = {}): void =>
  reportRequested.emit({ kind, capture });
