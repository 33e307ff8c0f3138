import type { McpServerStatus } from "@velmora/protocol/mcp";
import type { Area } from "../area.ts";
import { developerHandlers } from "../handlers/developer.ts";

export interface ConnectorServices {
  readonly connectors: Connectors;
  readonly personalConnectors: PersonalConnectors;
}

/** The tool servers that the settings name, for everybody. */
export interface Connectors {
  status(): McpServerStatus[];
  /** Follows what the settings say now. */
  sync(): void;
  /** Connects all of them anew. */
  restart(): void;
  signOut(name: string): Promise<void>;
  close(): Promise<void>;
}

/** Those that people added for themselves. */
export interface PersonalConnectors {
  status(userId: string): McpServerStatus[];
  /** A shared connector came or went, and its name with it. */
  sharedChanged(): void;
  devicesChanged(userId: string): void;
  close(): Promise<void>;
}

export const connectors: Area = {
  handlers: [developerHandlers],
  build: (): ConnectorServices => ({
    connectors: {
      status: () => [],
      sync: () => {},
      restart: () => {},
      signOut: async () => {},
      close: async () => {},
    },
    personalConnectors: {
      status: () => [],
      sharedChanged: () => {},
      devicesChanged: () => {},
      close: async () => {},
    },
  }),
};
