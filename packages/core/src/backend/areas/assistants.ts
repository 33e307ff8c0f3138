import type { Area } from "../area.ts";
import type { Connection } from "../connection.ts";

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
}

export interface Dictation {
  connectionClosed(connection: Connection): void;
  dispose(): void;
}

/** What the system remembers about people. */
export interface Memory {
  /** The person has begun a conversation. */
  sessionStarted(userId: string): void;
}

/** A server's way to newer versions of itself. */
export interface Updates {
  settingsChanged(): void;
  stop(): void;
}

export const assistants: Area = {
  build: (): AssistantServices => ({
    decisions: { changed: () => {} },
    dictation: { connectionClosed: () => {}, dispose: () => {} },
    memory: { sessionStarted: () => {} },
    updates: { settingsChanged: () => {}, stop: () => {} },
  }),
};
