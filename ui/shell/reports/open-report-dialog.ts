import type { ReportKind } from "@velmora/protocol/reports";
import { desktopBridge } from "../../client/platform.ts";
import { windowCapturePicture } from "./report-picture.ts";
import { useReportStore } from "./report-store.ts";

/** Opens the dialog; with `capture`, the desktop app adds a picture of the window as it is now. */
export async function openReportDialog(
  kind: ReportKind,
  { capture = false }: { readonly capture?: boolean } = {},
): Promise<void> {
  const { open, setKind, open_ } = useReportStore.getState();
  if (open) {
    setKind(kind);
    return;
  }
  open_(kind, capture ? await windowPicture() : null, capture);
}

/** A report is worth more than its picture: whatever fails here leaves it without one. */
async function windowPicture() {
  try {
    const picture = await desktopBridge?.reports.capture();
    return picture ? await windowCapturePicture(picture) : null;
  } catch {
    return null;
  }
}
