/*
 * Declares what code that builds a session's request frames must be given, without holding logic
 * of its own. Stores and services are narrowed with `Pick` to the methods used, so a caller can
 * pass the full object and a test a few functions. What may change between requests comes in as a
 * function to call, while the time zone is a plain value. The lane types say for whom a turn ran.
 */
import type { EffortOptions } from "@velmora/protocol/effort";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { FileRepo } from "../files/file-repo.ts";
import type { ProjectRepo } from "../projects/project-repo.ts";
import type { TemplateOverrides } from "../prompts/template.ts";
import type { SessionRepo } from "../sessions/session-repo.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import type { BlobStore } from "../store/blob-store.ts";
import type { AgentTool } from "../tools/agent-tool.ts";
import type {
  CoopParticipant,
  CoopPort,
  ExtensionCatalog,
  FoldersPort,
  MemoryPort,
  Person,
} from "./ports.ts";

export interface RequestFramesDeps {
  readonly repo: Pick<SessionRepo, "getRow" | "history" | "lane" | "setLane" | "update">;
  readonly blobs: Pick<BlobStore, "readText" | "putText">;
  readonly projects: Pick<ProjectRepo, "get">;
  readonly files: Pick<FileRepo, "forProject" | "text">;
  readonly settings: () => SettingsSchema;
  readonly promptOverrides: () => TemplateOverrides;
  readonly person: (userId: string | null) => Promise<Person>;
  readonly coop: Pick<CoopPort, "isShared" | "list" | "participant">;
  readonly extensions: (session: SessionRow) => Promise<ExtensionCatalog>;
  readonly memory: Pick<MemoryPort, "digest">;
  readonly folders: Pick<FoldersPort, "context">;

  readonly toolsFor: (session: SessionRow) => Promise<readonly AgentTool[]>;
  readonly effortOptions: (session: SessionRow) => EffortOptions;
  /** Whether a chat works in the folder that was made for it, or in none yet. */
  readonly inSandbox: (session: SessionRow) => Promise<boolean>;
  /** The own prompt of the defined agent that a sub-agent runs. */
  readonly definedAgentPrompt: (session: SessionRow) => Promise<string | undefined>;
  /**
   * Answers at once, without a promise, as `actorOf` does too, so both can be read without other
   * work coming between.
   */
  readonly isRunning: (sessionId: string) => boolean;
  /** For whom the session's latest turn ran. */
  readonly actorOf: (sessionId: string) => LaneActor | undefined;

  /**
   * Required here together with `timeZone`, although `ChatServiceDeps` leaves both optional:
   * whoever passes them on has to settle the defaults first.
   */
  readonly now: () => number;
  readonly timeZone: string;
}

/**
 * A null `participant` differs from `actorOf` answering undefined: the first is a known actor
 * without a participant, the second no actor at all.
 */
interface LaneActor {
  readonly shared: boolean;
  readonly participant: Pick<CoopParticipant, "id" | "role"> | null;
}
