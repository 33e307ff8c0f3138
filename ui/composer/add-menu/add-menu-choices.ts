import type { McpServerStatus } from "@velmora/protocol/mcp";

/** What the + menu offers besides files, each only where its page hands it over. */
export interface AddMenuChoices {
  readonly connectors?: ConnectorsChoice | undefined;
  readonly research?: ResearchChoice | undefined;
  readonly imageModel?: ImageModelChoice | undefined;
  readonly onAddFolder?: ((workspaceId: string) => void) | undefined;
}

export interface ConnectorsChoice {
  readonly list: readonly Pick<McpServerStatus, "name" | "state">[];
  /** The names of those that are switched off. */
  readonly off: readonly string[];
  readonly onChange: (off: string[]) => void;
}

export interface ResearchChoice {
  readonly on: boolean;
  readonly onChange: (on: boolean) => void;
}

export interface ImageModelChoice {
  /** Null: the person's default. */
  readonly ref: string | null;
  readonly onChange: (ref: string | null) => void;
}
