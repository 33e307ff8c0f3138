import type {
  DecideInput,
  DecideResult,
  DecisionQuestion,
  DecisionState,
} from "@velmora/protocol/decisions";
import type { McpServerStatus } from "@velmora/protocol/mcp";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { HttpFetch } from "../http/follow-redirects.ts";
import type { PermissionContext } from "../permissions/permission-decision.ts";
import type { QueuePriority } from "../providers/model-adapter.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import type { AgentTool, ToolCallContext, ToolOutput } from "../tools/agent-tool.ts";
import type { UsageReport } from "../usage/usage-report.ts";
import type { Workspace } from "../workspaces/workspace.ts";
import type { CoopParticipant } from "./ports.ts";

/** What the tools of conversations, and the judging of their calls, need of the rest of the backend. */
export interface ToolServices {
  /** What the session's calls are judged by. */
  permissionContext(session: SessionRow): Promise<PermissionContext>;
  /** Lets file tools reach a path outside the session's folder, once that is allowed. Never fails. */
  reach(session: SessionRow, path: string): Promise<void>;
  /** Allows it in the session's folder from now on. Never fails. */
  rememberProjectRule(session: SessionRow, rule: string): Promise<void>;
  /** Allows it to the person from now on. */
  rememberRule(userId: string, rule: string): void;
  /** Logs that a command which people hung on a moment of the session has failed. */
  hookError(sessionId: string, message: string): void;

  /** The session's folder, or null; fails when it can't be opened. */
  workspace(session: SessionRow): Promise<Workspace | null>;
  chatSandboxAvailable(session: SessionRow): boolean;
  /** The folder that a chat works in. One without any gets a folder of its own. */
  chatSandbox(session: SessionRow): Promise<Workspace>;
  /** The person's folders, the last used first. */
  folders(userId: string): Promise<{ readonly id: string; readonly name: string }[]>;

  mcpTools(session: SessionRow, options?: ConnectorOptions): Promise<AgentTool[]>;
  /** What a guest lends to the session from their own computer. */
  lentTools(participant: CoopParticipant): Promise<AgentTool[]>;
  /** Adds a connector that the person agreed to. Fails with a sentence. */
  addConnector(session: SessionRow, connector: NewConnector): Promise<AddedConnector>;

  /** Null where no computer of people can be reached. */
  readonly computer: ComputerUse | null;
  readonly browser: BrowserUse | null;

  readonly images: MediaTool;
  readonly videos: MediaTool;
  readonly audio: MediaTool;
  memoryTools(session: SessionRow): Promise<AgentTool[]>;
  readonly decisions: {
    readonly service: DecisionModels;
    readonly uses: () => SettingsSchema["decisions"];
  };
  readonly usage: {
    /** Whether there is anything to tell about what the model costs. */
    offered(modelRef: string): boolean;
    report(sessionId: string, modelRef: string): Promise<UsageReport | null>;
  };
  readonly search: SearchService;
  readonly fetch: HttpFetch;
  /** Fills the references to secrets and variables in a text of the settings. */
  resolveRefs(text: string): Promise<string>;
}

export interface ConnectorOptions {
  /** Whose own connectors go along: the session's account when absent, nobody's when null. */
  readonly owner?: string | null;
  /** The turn is that of a guest from another computer. */
  readonly peer?: boolean;
}

export interface NewConnector {
  readonly id: string;
  readonly name: string;
  readonly type: "http" | "sse";
  readonly url: string;
}

export interface AddedConnector {
  /** Where the person finds it. */
  readonly where: string;
  readonly state: McpServerStatus["state"];
  readonly error?: string;
  /** The names under which models see its tools. */
  readonly tools: readonly string[];
}

/** The screen, mouse and keyboard of the person's computer. */
export interface ComputerUse {
  /** Never fails. */
  available(session: SessionRow): Promise<boolean>;
  call(
    session: SessionRow,
    method: string,
    params: Readonly<Record<string, unknown>>,
  ): Promise<unknown>;
  /** Which computer it is, or null when none serves the session now. */
  where(session: SessionRow): Promise<{ readonly deviceId: string; readonly name: string } | null>;
}

/** The person's web browser, through its extension. */
export interface BrowserUse {
  call(
    sessionId: string,
    method: string,
    params: Readonly<Record<string, unknown>>,
  ): Promise<unknown>;
  /** Only where people may have several. */
  readonly browsers?: {
    list(sessionId: string): Promise<readonly ReachableBrowser[]>;
    /** Fails with a sentence when none has such a name. */
    choose(
      sessionId: string,
      name: string,
    ): Promise<{ readonly name: string; readonly changed: boolean }>;
  };
}

export interface ReachableBrowser {
  readonly name: string;
  readonly via: string;
  /** The session uses it now. */
  readonly current: boolean;
  /** It is where the person last wrote from. */
  readonly own: boolean;
}

/** One kind of media that sessions can make. */
export interface MediaTool {
  available(session: SessionRow): Promise<boolean>;
  generate(input: unknown, context: ToolCallContext): Promise<ToolOutput>;
}

/** Looks for pages on the web. */
export interface SearchService {
  /** Fails with a sentence for the model, or with a `SearchUnavailable`. */
  search(input: SearchInput, signal: AbortSignal): Promise<SearchAnswer>;
}

export interface SearchInput {
  readonly query: string;
  readonly freshness?: "day" | "week" | "month" | "year";
  readonly topic?: "news" | "dev" | "general";
  /** Domains: results come only from these. */
  readonly allowed?: readonly string[];
  readonly blocked?: readonly string[];
}

export interface SearchAnswer {
  readonly results: readonly SearchResult[];
  /** The names of the engines that answered. */
  readonly engine: string;
  readonly cached: boolean;
  /** Engines were reached, and found nothing. */
  readonly empty?: true;
  /** How far the results can be trusted. */
  readonly note?: string;
}

export interface SearchResult {
  readonly title: string;
  readonly url: string;
  /** The link leads to a news service's own page, which can't be read. */
  readonly redirect?: true;
  /** The outlet's own address behind such a link. */
  readonly site?: string;
  readonly snippet: string;
  readonly source?: string;
  /** In ISO 8601, as UTC. */
  readonly published?: string;
  /** A passage of the page itself. */
  readonly extract?: string;
}

/** Small models that answer questions about a text. */
export interface DecisionModels {
  /** Whether it can answer now. */
  ready(): boolean;
  /** Null when there is no answer in time. Never fails. */
  ask(
    state: DecisionState,
    questions: readonly DecisionQuestion[],
    options: AskOptions,
  ): Promise<Pick<DecideResult, "answers" | "ms"> | null>;
  /** Fails with a sentence when nothing can answer. */
  decide(input: DecideInput, options: DecideOptions): Promise<DecideResult>;
  /** Counts an action that ran on its answer alone, which took so long. */
  approvedOne(ms: number): void;
  /** Counts an action about which Auto mode's reviewer was asked as well. */
  compared(comparison: ReviewComparison): void;
}

export interface ReviewComparison {
  readonly wouldAllow: boolean;
  readonly reviewerAllowed: boolean;
  /** As people read it. */
  readonly reviewerVerdict: string;
  readonly tool: string;
  readonly summary: string;
  readonly ms: number;
}

interface DecisionOptions {
  readonly priority: QueuePriority;
  readonly signal?: AbortSignal;
}

export interface AskOptions extends DecisionOptions {
  /** What it is asked for, in words for the log. */
  readonly purpose: string;
  readonly timeoutMs: number;
}

export interface DecideOptions extends DecisionOptions {
  /** Only admins may name the model that is asked. */
  readonly admin: boolean;
}
