import type { SafeguardsOverride } from "@velmora/protocol/accounts";
import type {
  CoopSettings,
  ModelsChoice,
  Participant,
  ParticipantRole,
} from "@velmora/protocol/coop";
import type { RunEvent, SessionSummary } from "@velmora/protocol/domain";
import type { PendingInteraction } from "@velmora/protocol/interactions";
import type { LimitWarning } from "@velmora/protocol/limits";
import type { ImagePart, MessageError, Usage } from "@velmora/protocol/messages";
import type { ModelInfo } from "@velmora/protocol/models";
import type { UserPrefs } from "@velmora/protocol/prefs";
import type { Mode, SettingsSchema } from "@velmora/protocol/settings";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { ArtifactRepo } from "../artifacts/artifact-repo.ts";
import type { Checkpoints } from "../checkpoints/checkpoints.ts";
import type { AgentFacts } from "../extensions/discover-agents.ts";
import type { SkillFacts } from "../extensions/discover-skills.ts";
import type { AgentText, CommandText, SkillText } from "../extensions/find-extensions.ts";
import type { FileRepo } from "../files/file-repo.ts";
import type { ProjectRepo } from "../projects/project-repo.ts";
import type { WorkspaceFacts } from "../prompts/env-block.ts";
import type { InstructionFile } from "../prompts/instruction-files.ts";
import type { TemplateOverrides } from "../prompts/template.ts";
import type { RepositoryFacts } from "../prompts/turn-note.ts";
import type { ModelAdapter } from "../providers/model-adapter.ts";
import type { SessionRepo } from "../sessions/session-repo.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import type { BlobStore } from "../store/blob-store.ts";
import type { AgentTool, ToolOutput } from "../tools/agent-tool.ts";
import type { Sandbox } from "../workspaces/workspace.ts";
import type { ToolServices } from "./tool-services.ts";
import type { AccessVerdict, Admission, ToolCall } from "./turn/turn-options.ts";

/**
 * Everything that conversations need of the rest of the backend. Nothing here is optional but what
 * a test may replace.
 */
export interface ChatServiceDeps {
  readonly repo: SessionRepo;
  readonly blobs: BlobStore;
  readonly artifacts: ArtifactRepo;
  readonly projects: Pick<ProjectRepo, "get">;
  readonly files: Pick<FileRepo, "forProject" | "text">;
  readonly checkpoints: Pick<Checkpoints, "capture" | "list" | "root">;

  readonly settings: () => SettingsSchema;
  readonly promptOverrides: () => TemplateOverrides;
  readonly models: ModelSource;
  readonly limits: UsageLimitsPort;
  readonly recordUsage: (entry: UsageEntry) => void;
  readonly person: (userId: string | null) => Promise<Person>;

  readonly coop: CoopPort;
  readonly toolServices: ToolServices;
  /** In place of the tools that are made from these services. */
  readonly tools?: ToolsPort;
  readonly hooks: HooksPort;
  readonly extensions: (session: SessionRow) => Promise<ExtensionCatalog>;
  readonly memory: MemoryPort;
  readonly media: MediaPort;
  readonly folders: FoldersPort;

  readonly sessionEvent: (sessionId: string, seq: number, event: RunEvent) => void;
  readonly sessionChanged: (summary: SessionSummary) => void;
  /** Logs a failure that nobody waits for. */
  readonly warn: (message: string, error?: unknown) => void;
  readonly finishCheck: boolean;
  readonly loopMinIntervalMs?: number;

  readonly now?: () => number;
  readonly timeZone?: string;
  /** How long a stopped run may take to end before it is let go. */
  readonly stopGraceMs?: number;
}

export interface ResolvedModel {
  readonly adapter: ModelAdapter;
  readonly info: ModelInfo;
}

/** The model registry, or a co-op layer over it that also knows guests' own models. */
export interface ModelSource {
  resolve(ref: string, userId?: string | null): Promise<ResolvedModel>;
  listModels(userId?: string | null): Promise<ModelInfo[]>;
  firstAvailable(): Promise<string | undefined>;
  /** The ref to use for side work, so that a server needn't unload the current model for it. */
  avoidSwap(ref: string, current: string): string;
  /** Waits until a sub-agent may start on the model's server; answers how to end its turn. */
  agentTurn(
    ref: string,
    signal: AbortSignal,
    /** Told how many are ahead, and null once it starts. */
    onWait: (ahead: number | null) => void,
    userId: string | null,
  ): Promise<() => void>;
}

export interface UsageLimitsPort {
  admit(userId: string | null): Promise<Admission>;
  /** The error of a limit that is reached, or null. */
  check(userId: string | null): Promise<MessageError | null>;
  warnings(userId: string | null): Promise<LimitWarning[]>;
}

export interface UsageEntry {
  readonly model: ModelInfo;
  /** Null for a request that no conversation asked for. */
  readonly sessionId: string | null;
  readonly userId: string | null;
  readonly mode: Mode;
  readonly usage: Usage;
  /** Co-op: the guest whose shared use of the host's models this counts towards. */
  readonly participant?: string | null;
}

export interface Person {
  readonly prefs: UserPrefs;
  readonly name: string;
  readonly safeguards: SafeguardsOverride;
}

/** A participant as the backend knows them; the caller of an operation on a shared session. */
export interface CoopParticipant {
  readonly id: string;
  readonly kind: Participant["kind"];
  readonly userId: string | null;
  readonly peerKey: string | null;
  readonly role: ParticipantRole;
  readonly models: ModelsChoice;
  readonly model: string | null;
  readonly trusted: boolean;
  readonly name: string;
}

/** Facts about shared sessions. They come from the database, so all are answered at once. */
export interface CoopPort {
  isShared(sessionId: string): boolean;
  /** The top session of a chain of sub-agents and side chats. */
  rootOf(sessionId: string): string;
  participant(sessionId: string, participantId: string): CoopParticipant | null;
  list(sessionId: string): Participant[];
  settings(sessionId: string): CoopSettings;
  /** Why a guest may not use the host's models for another request, or null. */
  sharedCapReached(sessionId: string, participantId: string): string | null;
}

export interface ToolsPort {
  /** The tools that a session's model is offered now. */
  list(session: SessionRow): Promise<AgentTool[]>;
  authorize(request: AuthorizeRequest): Promise<AccessVerdict>;
  /** The turn's hold on the person's screen and browser ends, or pauses while such a question is open. */
  release(sessionId: string, question: PendingInteraction["kind"] | null): Promise<void>;
  /** The session's tabs in the person's browser close, or show its new title. */
  browserChanged(sessionId: string, change: BrowserChange): Promise<void>;
  /** The session is deleted: what tools keep open for it closes. */
  closeSession(sessionId: string): Promise<void>;
}

/** What the person did with a session. */
export type BrowserChange = "archived" | "renamed";

export interface AuthorizeRequest {
  readonly session: SessionRow;
  readonly call: ToolCall;
  readonly tool: AgentTool;
  readonly offered: ReadonlySet<string>;
  readonly messageId: string;
  readonly signal: AbortSignal;
}

/** The commands that people hang on the moments of a turn, as loaded for one session. */
export interface SessionHooks {
  /** Whether a message just submitted has to pass a command first. */
  readonly onPrompt: boolean;
  beforeTurn(start: HookedTurn, signal: AbortSignal): Promise<TurnStartVerdict>;
  beforeTool(call: ToolCall, signal: AbortSignal): Promise<PreToolVerdict>;
  /** Answers notes for the model, which go with the call's result. */
  afterTool(call: ToolCall, output: ToolOutput, signal: AbortSignal): Promise<readonly string[]>;
  /** Answers why the turn must go on, or null. */
  onStop(again: boolean, signal: AbortSignal): Promise<string | null>;
}

export interface HookedTurn {
  /** The session has had no turn yet. */
  readonly first: boolean;
  /** The text of the message that was just sent; null when the turn answers no such message. */
  readonly prompt: string | null;
}

/** What people's commands say of a turn that is about to start. */
export interface TurnStartVerdict {
  /** Why the model may not see the message. */
  readonly block?: string;
  /** What the model is told with it. */
  readonly context?: string;
}

/** What people's commands say of a call that is about to run. */
export interface PreToolVerdict {
  /** Why the call may not run. */
  readonly block?: string;
  /** `allow` skips the person's question, `ask` always brings it. */
  readonly permission?: "allow" | "ask";
  /** The input that the tool has to run with instead. */
  readonly input?: Readonly<Record<string, unknown>>;
}

export interface HooksPort {
  forSession(session: SessionRow): Promise<SessionHooks>;
}

/** What a person, and the folder that they work in, define for agents. Names are unique in each list. */
export interface ExtensionCatalog {
  readonly skills: readonly SkillEntry[];
  readonly commands: readonly CommandEntry[];
  readonly agents: readonly AgentEntry[];
}

export interface SkillEntry
  extends Pick<SkillFacts, "name" | "description" | "userInvocable" | "disableModelInvocation">,
    SkillText {}

export interface CommandEntry extends CommandText {
  readonly name: string;
}

/** A kind of sub-agent. */
export interface AgentEntry extends AgentFacts, AgentText {}

export interface MemoryPort {
  /** What the system remembers about the person, for the system prompt. */
  digest(
    session: SessionRow,
    request: { readonly tier: ModelInfo["tier"]; readonly has: (toolName: string) => boolean },
  ): Promise<string | null>;
  turnEnded(session: SessionRow): void;
}

export interface MediaPort {
  /** The note that tells the model about an area that the person marked; fails with a sentence. */
  areaNote(
    sessionId: string,
    area: { readonly image: Stored; readonly mask: Stored },
  ): Promise<string>;
  /** The models that a turn note names, for each kind of media that the session can make. */
  modelLists(session: SessionRow): Promise<{ image?: string; video?: string; audio?: string }>;
}

type Stored = Pick<ImagePart, "blob" | "mime">;

/** The part of an opened folder's runner that conversations use. */
export interface FolderRunner {
  call(
    method: string,
    params: unknown,
    options?: { readonly signal?: AbortSignal },
  ): Promise<unknown>;
}

export interface OpenFolder {
  readonly id: string;
  readonly root: string;
  readonly runner: FolderRunner;
  /** Set for a folder that was made for one chat. */
  readonly sandbox?: Sandbox;
}

export interface FoldersPort {
  open(session: SessionRow): Promise<OpenFolder | null>;
  /** Where attached documents are put, or null when the session has no folder. */
  forAttachments(
    session: SessionRow,
  ): Promise<{ readonly workspace: OpenFolder; readonly scratch: boolean } | null>;
  /** Folder facts and instruction files for a prompt. */
  context(session: SessionRow): Promise<{
    readonly workspace: WorkspaceFacts;
    readonly instructions: InstructionFile[];
  } | null>;
  git(session: SessionRow): Promise<RepositoryFacts | null>;
  /** Checks a move that the person asked for; fails with a sentence. */
  moveTarget(
    session: SessionRow,
    workspaceId: string,
  ): Promise<{ readonly from: WorkspaceSummary; readonly to: WorkspaceSummary }>;
  /** Opens a path as a folder reached from the session's own. */
  openFrom(session: SessionRow, path: string): Promise<OpenFolder>;
}
