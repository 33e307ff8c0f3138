import type { DecisionStatus } from "@velmora/protocol/decisions";
import type { DictationStatus } from "@velmora/protocol/dictation";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import type { Area } from "../area.ts";
import { type Connection, isAdmin, isAnyone } from "../connection.ts";
import { sendDecisions } from "../send-decisions.ts";
import type { Services } from "../services.ts";

export interface AssistantServices {
  readonly decisions: Decisions;
  readonly dictation: Dictation;
  readonly updates: Updates;
  readonly memory: Memory;
}

/** Small models that answer questions about a text. */
export interface Decisions {
  /** What it builds on changed: its own settings, or a provider. */
  changed(): void;
  /** What it offers has changed. */
  onChange(listener: () => void): void;
  status(admin: boolean): Promise<DecisionStatus>;
}

export interface Dictation {
  /** The model that comes with Velmora is being installed, is ready or failed. */
  onChange(listener: () => void): void;
  status(admin: boolean): DictationStatus;
  connectionClosed(connection: Connection): void;
  dispose(): void;
}

/** What the system remembers about people. */
export interface Memory {
  /** The person has begun a conversation. */
  sessionStarted(userId: string): void;
  onChange(listener: (userId: string) => void): void;
  dispose(): void;
}

/** A server's way to newer versions of itself. */
export interface Updates {
  settingsChanged(): void;
  /** An installation has begun, or isn't coming after all. */
  onUpdating(listener: (event: EventPayload<AppContract, "server.updating">) => void): void;
  stop(): void;
}

const TURNED_OFF = { enabled: false, source: null, sources: [], chosen: null };

export const assistants: Area = {
  wire,
  build: (): AssistantServices => ({
    decisions: { changed: () => {}, onChange: () => {}, status: async () => TURNED_OFF },
    dictation: {
      onChange: () => {},
      status: () => TURNED_OFF,
      connectionClosed: () => {},
      dispose: () => {},
    },
    memory: { sessionStarted: () => {}, onChange: () => {}, dispose: () => {} },
    updates: { settingsChanged: () => {}, onUpdating: () => {}, stop: () => {} },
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
