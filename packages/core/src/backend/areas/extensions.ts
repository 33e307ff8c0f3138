import { absentServices } from "../../agent/absent-services.ts";
import type { ExtensionCatalog, HooksPort } from "../../agent/ports.ts";
import type { PermissionRules } from "../../permissions/permission-decision.ts";
import type { InstructionReader } from "../../prompts/instruction-files.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { Area } from "../area.ts";

export interface ExtensionServices {
  readonly homes: Homes;
  /** The skills, commands and agents of a person, and of the folder that they work in. */
  readonly extensionsFor: (
    userId: string | null,
    workspaceId: string | null,
  ) => Promise<ExtensionCatalog>;
  readonly hooks: HooksPort;
}

/** People's home folders, which may hold instructions and Claude Code's settings. */
export interface Homes {
  /** The one that counts for work in this folder, if it can be read. */
  homeFor(userId: string, folder: Workspace): Promise<Home | null>;
  /** What the person allowed, or forbade, to Claude Code; no rules unless they count here. */
  ownerClaudeSettings(home: Home | null): Promise<{ readonly rules: PermissionRules }>;
}

export interface Home {
  readonly home: string;
  readonly reader: InstructionReader;
}

export const extensions: Area = {
  build: (): ExtensionServices => ({
    homes: {
      homeFor: async () => null,
      ownerClaudeSettings: async () => ({ rules: { allow: [], ask: [], deny: [] } }),
    },
    extensionsFor: async () => ({ skills: [], commands: [], agents: [] }),
    hooks: absentServices.hooks,
  }),
};
