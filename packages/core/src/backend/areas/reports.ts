import type { SessionSummary, SessionUsage, Todo } from "@velmora/protocol/domain";
import type { McpServerStatus } from "@velmora/protocol/mcp";
import type { Message } from "@velmora/protocol/messages";
import type { ProviderStatus } from "@velmora/protocol/models";
import type { UserPrefs } from "@velmora/protocol/prefs";
import type { ReportChat } from "@velmora/protocol/report-chat";
import type { ReportDiagnostics } from "@velmora/protocol/report-diagnostics";
import type {
  ReportEnvelope,
  ReportImageType,
  ReportReceipt,
  ReportScreenshotInfo,
} from "@velmora/protocol/reports";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { ReportSendError } from "../../reports/report-send-error.ts";
import type { Area } from "../area.ts";
import { reportHandlers } from "../handlers/reports.ts";

export interface ReportServices {
  readonly reports: Reports;
}

/** Problem reports and feature requests that people send to Velmora's makers. */
export interface Reports {
  /** What a report tells about the backend; null where nothing can be collected. */
  diagnostics(facts: DiagnosticsFacts): Promise<ReportDiagnostics | null>;
  /** What a report tells of one conversation. */
  chatExcerpt(facts: ChatFacts): Promise<ReportChat | null>;
  /** The picture, or a sentence that says why it can't be sent. */
  screenshot(name: string, sent: SentScreenshot): ReportScreenshot | string;
  /** Fails with a `ReportSendError`. */
  submit(report: Report, to: ReportCollector, signal: AbortSignal): Promise<ReportReceipt>;
}

export interface DiagnosticsFacts {
  readonly kind: "desktop" | "server";
  readonly dataDir: string;
  readonly settings: SettingsSchema;
  readonly prefs: UserPrefs | null;
  readonly providerStatus: readonly ProviderStatus[];
  /** The ids of a provider's models that the person sees. */
  readonly models: (providerId: string) => string[];
  readonly connectors: readonly McpServerStatus[];
  /** How many rows the main tables have. */
  readonly counts: () => Record<string, number>;
  readonly dataBytes: () => number;
  readonly fetch: HttpFetch;
  /** What would tell whose computer it is. */
  readonly words: readonly string[];
}

export interface ChatFacts {
  readonly session: Omit<SessionSummary, "coop"> & { readonly coop: boolean };
  /** The type of the model's provider. */
  readonly provider: string | undefined;
  readonly workspace: { readonly name: string; readonly kind: string } | undefined;
  readonly todos: readonly Todo[];
  readonly usage: SessionUsage | undefined;
  /** From the first to the last of the active branch. */
  readonly messages: readonly Message[];
  /** Undefined for a session that isn't one of this conversation's sub-agents. */
  readonly child: (sessionId: string) => Promise<ChildFacts | undefined>;
  readonly words: readonly string[];
}

export interface ChildFacts extends Pick<SessionSummary, "title" | "mode" | "status"> {
  readonly messages: readonly Message[];
}

interface SentScreenshot {
  readonly mime: ReportImageType;
  readonly dataBase64: string;
  readonly width: number;
  readonly height: number;
}

export interface ReportScreenshot extends Omit<ReportScreenshotInfo, "bytes"> {
  readonly bytes: Uint8Array<ArrayBuffer>;
}

export interface Report {
  readonly envelope: ReportEnvelope;
  readonly chat: ReportChat | null;
  readonly screenshots: readonly ReportScreenshot[];
}

export interface ReportCollector {
  readonly fetch: HttpFetch;
  readonly baseUrl: string;
}

const CANT_SEND = "This Velmora can’t send reports.";

/** Nothing is collected or sent; people who want to report something are told so. */
export const reports: Area = {
  handlers: [reportHandlers],
  build: (): ReportServices => ({
    reports: {
      diagnostics: async () => null,
      chatExcerpt: async () => null,
      screenshot: () => CANT_SEND,
      submit: async () => {
        throw new ReportSendError(CANT_SEND);
      },
    },
  }),
};
