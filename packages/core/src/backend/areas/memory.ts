import type { MemoryPort } from "../../agent/ports.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Area } from "../area.ts";
import { type MemoryServiceDeps, memoryDependencies } from "./memory-dependencies.ts";

export interface MemoryServices {
  readonly memory: Memory;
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

export const memory: Area = {
  build: (services): MemoryServices => ({ memory: absentMemory(memoryDependencies(services)) }),
};

/** Takes what the real one will be given. */
function absentMemory(_deps: MemoryServiceDeps): Memory {
  return {
    access: async () => NO_MEMORY,
    digest: async () => null,
    tools: async () => [],
    turnEnded: () => {},
    sessionStarted: () => {},
    dispose: () => {},
  };
}
