import type { McpServerStatus, PersonalConnectorInput } from "@velmora/protocol/mcp";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Area } from "../area.ts";
import { type Connection, isAnyone, isOf } from "../clients/connection.ts";
import { connectorsFor } from "../clients/connectors-for.ts";
import { developerHandlers } from "../handlers/developer.ts";
import type { Services } from "../services.ts";
import {
  type PersonalConnectorDeps,
  personalConnectorDependencies,
} from "./connector-dependencies.ts";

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
  onStatus(listener: () => void): () => void;
  /** Follows what the settings say now. */
  sync(): void;
  /** Connects it now; null when there is no such connector. */
  test(name: string): Promise<McpServerStatus | null>;
  /** Those of every connector that is ready, without the ones switched off. */
  tools(off: readonly string[]): Promise<AgentTool[]>;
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

/** Those that people added for themselves. What can't be saved fails with a sentence. */
export interface PersonalConnectors {
  /** Also starts connecting those that weren't tried yet. */
  status(userId: string): McpServerStatus[];
  /** The same, as they are. */
  current(userId: string): McpServerStatus[];
  onStatus(listener: (userId: string) => void): () => void;
  /** Whether a browser that came back from a sign-in belongs to one of them. */
  owns(params: URLSearchParams): boolean;
  finishSignIn(params: URLSearchParams, userId: string | null): Promise<string | null>;
  /** @param create keeps the id that is given, which must be new */
  save(userId: string, connector: PersonalConnectorInput, create?: boolean): Promise<unknown>;
  test(userId: string, id: string): Promise<McpServerStatus>;
  tools(userId: string, off: readonly string[]): Promise<AgentTool[]>;
  /** A shared connector came or went, and its name with it. */
  sharedChanged(): void;
  devicesChanged(userId: string): void;
  close(): Promise<void>;
}

export const connectors: Area = {
  wire,
  handlers: [developerHandlers],
  build: (services): ConnectorServices => ({
    connectors: {
      status: () => [],
      current: () => [],
      onStatus: () => () => {},
      finishSignIn: async () => EXPIRED,
      sync: () => {},
      test: async () => null,
      tools: async () => [],
      restart: () => {},
      signOut: async () => {},
      close: async () => {},
    },
    personalConnectors: absentPersonalConnectors(personalConnectorDependencies(services)),
  }),
};

/** Takes what the real ones will be given. */
function absentPersonalConnectors(_deps: PersonalConnectorDeps): PersonalConnectors {
  return {
    status: () => [],
    current: () => [],
    onStatus: () => () => {},
    owns: () => false,
    finishSignIn: async () => EXPIRED,
    save: noConnectors,
    test: noConnectors,
    tools: async () => [],
    sharedChanged: () => {},
    devicesChanged: () => {},
    close: async () => {},
  };
}

async function noConnectors(): Promise<never> {
  throw new Error("This Velmora has no connectors.");
}

const EXPIRED =
  "This sign-in has expired or was used already. Start it again in Settings › Admin › Connectors.";

function wire(services: Services): void {
  const { connectors, personalConnectors, broadcasts } = services;
  const send = (pick: (connection: Connection) => boolean) =>
    broadcasts.emitToEach("mcp.changed", pick, (connection) => connectorsFor(connection, services));
  connectors.onStatus(() => send(isAnyone));
  personalConnectors.onStatus((userId) => send(isOf(userId)));
}
