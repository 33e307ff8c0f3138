import type { InstructionReader } from "../prompts/instruction-files.ts";
import type { RulesAndHooks } from "../workspaces/project/settings-text.ts";
import type { ExtensionFs, ExtensionKind } from "./extension-source.ts";
import type { PluginSwitches } from "./plugins/claude-code-plugins.ts";
import type { PluginRecord } from "./plugins/read-plugin.ts";

/** A person's home folder: what they keep there for agents, wherever they work. */
export interface HomeView {
  readonly home: string;
  /** On the backend's own machine, or on a linked one. */
  readonly location: "host" | "home";
  readonly fs: ExtensionFs;
  /** Reads instruction files there. */
  readonly reader: InstructionReader;
  /** Whether it lies where the person works now. */
  readonly sameMachine: boolean;
  /** Null on the backend's own machine. */
  readonly device: { readonly id: string; readonly name: string } | null;
  /** The folders of one kind of definitions. */
  roots(kind: ExtensionKind, claudeCode: boolean): string[];
  /** The person's own Claude Code settings. */
  claudeSettings(): Promise<RulesAndHooks>;
  /** The plugins that Claude Code installed there. */
  plugins(switches: PluginSwitches): Promise<PluginRecord[]>;
}
