/*
 * Builds the part of a report that this window and this computer can tell. The mode is settled
 * first, then the backend and the desktop bridge are asked at the same time, each behind a
 * deadline. What gave no answer is left out of the result instead of being sent as null. Log lines
 * and the last error pass through `scrubForReport` before they enter the result.
 */
import { APP } from "@velmora/protocol/app";
import type { ReportDiagnostics } from "@velmora/protocol/report-diagnostics";
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import type { ReportApp } from "@velmora/protocol/reports";
import { getLastError } from "../last-error.ts";
import { desktopBridge, surface } from "../platform.ts";
import { browserSystemFacts } from "./browser-facts.ts";
import { appInfo, appMode, windowFacts } from "./collect-diagnostics.ts";
import { type ScrubOptions, scrubForReport } from "./scrub-for-report.ts";
import { withDeadline } from "./with-deadline.ts";

export interface ReportClient {
  readonly app: ReportApp;
  /** What only this window and this computer know; the server adds its share. */
  readonly diagnostics: Partial<ReportDiagnostics>;
}

export async function collectReportClient(): Promise<ReportClient> {
  const bridge = desktopBridge;
  const { mode } = await appMode();
  // Without a bridge the desktop entries are null at once. The system facts get 10 seconds instead
  // of the default deadline; if they still don't come, `browserSystemFacts` stands in for them.
  const [info, updates, shell, system, computer] = await Promise.all([
    withDeadline(appInfo, null),
    bridge && withDeadline(() => bridge.updates.status(), null),
    bridge && withDeadline(() => bridge.diagnostics.get(REPORT_LIMITS.logLines), null),
    bridge ? withDeadline(() => bridge.reports.system(), null, 10_000) : null,
    bridge && withDeadline(() => bridge.computer.status(), null),
  ]);
  const language = navigator.language?.slice(0, 40);
  const reason = computer?.unavailableReason?.slice(0, 200);
  // Spreading null, false or an empty string adds no key, which is how each optional field below
  // disappears when its source is missing.
  return {
    app: {
      ...{ version: APP.version, surface, mode, ...windowFacts() },
      ...(updates?.channel && { channel: updates.channel }),
      ...(shell && { packaged: shell.packaged }),
      ...(mode !== "desktop-local" && info && { serverVersion: info.version }),
      ...(language && { language }),
    },
    diagnostics: {
      client: system ?? browserSystemFacts(),
      ...(computer && {
        computerUse: {
          available: computer.available,
          ...(computer.available && { enabled: computer.settings.enabled }),
          ...(reason && { notes: { "not available": reason } }),
        },
      }),
      ...textsOf(shell?.log ?? [], shell ?? {}),
    },
  };
}

function textsOf(
  lines: readonly string[],
  options: ScrubOptions,
): Pick<ReportDiagnostics, "log" | "lastError"> {
  // Cut to the limit before scrubbing, so lines that scrub to nothing aren't replaced by older
  // ones and fewer than the limit may remain.
  const log = lines
    .slice(-REPORT_LIMITS.logLines)
    .map((line) => scrubForReport(line, options))
    .filter((line) => line !== "");
  const error = getLastError();
  return {
    ...(log.length > 0 && { log }),
    ...(error && {
      lastError: { message: scrubForReport(error.message, options), at: error.at },
    }),
  };
}
