import { REPORTS_URL } from "@velmora/protocol/build";
import { reportTextProblem } from "@velmora/protocol/report-text";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import { buildChatExcerpt } from "../../reports/chat/chat-excerpt.ts";
import { collectBackendDiagnostics } from "../../reports/diagnostics.ts";
import { ReportSendError } from "../../reports/report-send-error.ts";
import { type ReportScreenshot, reportScreenshot } from "../../reports/screenshot.ts";
import { submitReport } from "../../reports/submit-report.ts";
import { reportsAllowed } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { reportedBackend, reportedChat } from "../report-facts.ts";

export const reportHandlers: HandlerFamily = (services) => {
  const { platform, fetch } = services;

  const checkedScreenshots = (
    sent: HandlerInput<AppContract, "reports.submit">["screenshots"],
  ): ReportScreenshot[] =>
    sent.map((picture, index) => {
      const checked = reportScreenshot(`shot${index}`, picture);
      if (typeof checked === "string") throw appError("invalid_request", checked);
      return checked;
    });

  return {
    "reports.prepare": async ({ diagnostics, chatSessionId }, context) => {
      reportsAllowed(services);
      const [about, chat] = await Promise.all([
        diagnostics ? reportedBackend(services, context).then(collectBackendDiagnostics) : null,
        chatSessionId !== null
          ? reportedChat(services, chatSessionId, context).then(buildChatExcerpt)
          : null,
      ]);
      return { diagnostics: about, chat };
    },

    "reports.submit": async (report, { signal }) => {
      reportsAllowed(services);
      const { kind, app, diagnostics, chat } = report;
      const title = report.title.trim();
      const description = report.description.trim();
      const problem =
        reportTextProblem("title", title) ?? reportTextProblem("description", description);
      if (problem !== null) throw appError("invalid_request", problem);

      const screenshots = checkedScreenshots(report.screenshots);
      const contact = report.contact?.trim();
      const envelope = {
        v: 1 as const,
        kind,
        title,
        description,
        ...(contact && { contact }),
        app,
        ...(diagnostics && { diagnostics }),
        attachments: {
          chat: chat !== null,
          screenshots: screenshots.map(({ bytes, ...about }) => ({
            ...about,
            bytes: bytes.byteLength,
          })),
        },
        createdAt: Date.now(),
      };
      const collector = { fetch, baseUrl: platform.env.VELMORA_REPORTS_URL || REPORTS_URL };
      try {
        return await submitReport({ envelope, chat, screenshots }, collector, signal);
      } catch (error) {
        if (!(error instanceof ReportSendError)) throw error;
        throw appError(error.status === 429 ? "rate_limited" : "report_failed", error.message);
      }
    },
  };
};
