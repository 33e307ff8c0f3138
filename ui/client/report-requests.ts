import type { ReportKind } from "@velmora/protocol/reports";
import { createSignal } from "./signal.ts";

/** Asks the window for its report dialog, from parts of it that don't know where that is. */
export const reportRequested = createSignal<ReportKind>();
