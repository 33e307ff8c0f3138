import type { McpServerStatus } from "@velmora/protocol/mcp";
import type { Area } from "../area.ts";
import { type Connection, isAnyone, isOf } from "../connection.ts";
import { connectorsFor } from "../connectors-for.ts";
import { developerHandlers } from "../handlers/developer.ts";
import type { Services } from "../services.ts";

export interface ConnectorServices {
  readonly connectors: Connectors;
  readonly personalConnectors: PersonalConnectors;
}

/** The tool servers that the settings name, for everybody. */
export interface Connectors {
  /** Also starts connecting those that weren't tried yet. */
  status(): McpServerStatus[];
  /** The same, as they are. */
  current(): McpServerStatus[];
  onStatus(listener: () => void): void;
  /** Follows what the settings say now. */
  sync(): void;
  /** Connects all of them anew. */
  restart(): void;
  signOut(name: string): Promise<void>;
  /**
   * Takes a browser's return from a sign-in and answers why it failed, or null.
   * @param userId who is signed in to that browser
   */
  finishSignIn(params: URLSearchParams, userId: string | null): Promise<string | null>;
  close(): Promise<void>;
}

/** Those that people added for themselves. */
export interface PersonalConnectors {
  /** Also starts connecting those that weren't tried yet. */
  status(userId: string): McpServerStatus[];
  /** The same, as they are. */
  current(userId: string): McpServerStatus[];
  onStatus(listener: (userId: string) => void): void;
  /** Whether a browser that came back from a sign-in belongs to one of them. */
  owns(params: URLSearchParams): boolean;
  finishSignIn(params: URLSearchParams, userId: string | null): Promise<string | null>;
  /** A shared connector came or went, and its name with it. */
  sharedChanged(): void;
  devicesChanged(userId: string): void;
  close(): Promise<void>;
}

export const connectors: Area = {
  wire,
  handlers: [developerHandlers],
  build: (): ConnectorServices => ({
    connectors: {
      status: () => [],
      current: () => [],
      onStatus: () => {},
      finishSignIn: async () => EXPIRED,
      sync: () => {},
      restart: () => {},
      signOut: async () => {},
      close: async () => {},
    },
    personalConnectors: {
      status: () => [],
      current: () => [],
      onStatus: () => {},
      owns: () => false,
      finishSignIn: async () => EXPIRED,
      sharedChanged: () => {},
      devicesChanged: () => {},
      close: async () => {},
    },
  }),
};

const EXPIRED =
  "This sign-in has expired or was used already. Start it again in Settings › Admin › Connectors.";

function wire(services: Services): void {
  const { connectors, personalConnectors, broadcasts } = services;
  const send = (pick: (connection: Connection) => boolean) =>
    broadcasts.emitToEach("mcp.changed", pick, (connection) => connectorsFor(connection, services));
  connectors.onStatus(() => send(isAnyone));
  personalConnectors.onStatus((userId) => send(isOf(userId)));
}
