import type { DecisionStatus } from "@velmora/protocol/decisions";
import type { DictationStatus } from "@velmora/protocol/dictation";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import type { MemoryPort } from "../../agent/ports.ts";
import type { DecisionService, SearchService } from "../../agent/tool-services.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Area } from "../area.ts";
import { type Connection, isAdmin, isAnyone } from "../clients/connection.ts";
import { sendDecisions } from "../clients/send-decisions.ts";
import type { Services } from "../services.ts";

export interface AssistantServices {
  readonly decisions: Decisions;
  readonly dictation: Dictation;
  readonly updates: Updates;
  readonly memory: Memory;
  readonly search: SearchService;
}

export interface Decisions extends DecisionService {
  /** What it builds on changed: its own settings, or a provider. */
  changed(): void;
  /** What it offers has changed. */
  onChange(listener: () => void): () => void;
  status(admin: boolean): Promise<DecisionStatus>;
}

export interface Dictation {
  /** The model that comes with Velmora is being installed, is ready or failed. */
  onChange(listener: () => void): () => void;
  status(admin: boolean): DictationStatus;
  connectionClosed(connection: Connection): void;
  dispose(): void;
}

/** What the system remembers about people. */
export interface Memory {
  /** What the session may do with it. */
  access(session: SessionRow): Promise<MemoryAccess>;
  digest(
    session: SessionRow,
    access: MemoryAccess,
    request: Parameters<MemoryPort["digest"]>[1],
  ): Promise<string | null>;
  tools(session: SessionRow, access: MemoryAccess): Promise<AgentTool[]>;
  turnEnded(session: SessionRow): void;
  /** The person has begun a conversation. */
  sessionStarted(userId: string): void;
  onChange(listener: (userId: string) => void): () => void;
  dispose(): void;
}

export interface MemoryAccess {
  readonly read: boolean;
  /** "explicit": only what the person asks to remember. */
  readonly write: "free" | "explicit" | null;
  readonly searchChats: boolean;
  /** Whether the system may learn from the conversation by itself. */
  readonly generate: boolean;
  /** Whether it may show and keep what is private. */
  readonly sensitive: boolean;
}

const NO_MEMORY: MemoryAccess = {
  read: false,
  write: null,
  searchChats: false,
  generate: false,
  sensitive: false,
};

/** A server's way to newer versions of itself. */
export interface Updates {
  settingsChanged(): void;
  /** An installation has begun, or isn't coming after all. */
  onUpdating(listener: (event: EventPayload<AppContract, "server.updating">) => void): () => void;
  stop(): void;
}

const TURNED_OFF = { enabled: false, source: null, sources: [], chosen: null };

export const assistants: Area = {
  wire,
  build: (): AssistantServices => ({
    decisions: {
      changed: () => {},
      onChange: () => () => {},
      status: async () => TURNED_OFF,
      ready: () => false,
      ask: async () => null,
      decide: async () => {
        throw new Error("Decision models are turned off on this server.");
      },
    },
    dictation: {
      onChange: () => () => {},
      status: () => TURNED_OFF,
      connectionClosed: () => {},
      dispose: () => {},
    },
    memory: {
      access: async () => NO_MEMORY,
      digest: async () => null,
      tools: async () => [],
      turnEnded: () => {},
      sessionStarted: () => {},
      onChange: () => () => {},
      dispose: () => {},
    },
    search: {
      search: async () => {
        throw new Error("This Velmora can’t search the web.");
      },
    },
    updates: { settingsChanged: () => {}, onUpdating: () => () => {}, stop: () => {} },
  }),
};

function wire(services: Services): void {
  const { dictation, decisions, memory, updates, broadcasts } = services;
  dictation.onChange(() =>
    broadcasts.emitToEach("dictation.changed", isAnyone, (connection) =>
      dictation.status(isAdmin(connection)),
    ),
  );
  decisions.onChange(() => sendDecisions(services));
  memory.onChange((userId) => broadcasts.emitToUser(userId, "memory.changed", {}));
  updates.onUpdating((event) => broadcasts.emitWhere(isAnyone, "server.updating", event));
}
