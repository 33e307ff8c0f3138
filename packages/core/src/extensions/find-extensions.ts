import { join } from "node:path";
import type { Workspace } from "../workspaces/workspace.ts";
import { type AgentDefinition, discoverAgents } from "./discover-agents.ts";
import { type CommandDefinition, discoverCommands } from "./discover-commands.ts";
import { discoverSkills, type SkillDefinition } from "./discover-skills.ts";
import { projectRoots } from "./extension-roots.ts";
import type { ExtensionFs, ExtensionKind, ExtensionSource, FoundIn } from "./extension-source.ts";
import { skillBody } from "./front-matter.ts";
import type { HomeView } from "./home-view.ts";
import { hostFs } from "./host-fs.ts";
import { pluginSources } from "./plugins/plugin-sources.ts";
import type { PluginRecord } from "./plugins/read-plugin.ts";
import { renderCommand, renderSkill } from "./render-definition.ts";
import { workspaceFs } from "./workspace-fs.ts";

/** Where a person works, and what is theirs wherever they do. */
export interface Surroundings {
  readonly folder: Workspace | null;
  readonly home: HomeView | null;
  readonly plugins: InstalledPlugins;
  readonly configDir: string;
  /** Claude Code's folders count too. */
  readonly claudeCode: boolean;
  /** Hears what is left out, each time that it is found. */
  readonly warn?: (message: string) => void;
}

export interface InstalledPlugins {
  /** Those that were installed here. */
  readonly own: readonly PluginRecord[];
  /** Those that Claude Code has in the person's home folder. */
  readonly home: readonly PluginRecord[];
}

/** Names are unique in each list. */
export interface Extensions {
  readonly skills: readonly (SkillDefinition & SkillText)[];
  readonly commands: readonly (CommandDefinition & CommandText)[];
  readonly agents: readonly (AgentDefinition & AgentText)[];
  readonly home: HomeView | null;
}

export interface SkillText {
  /** What the model reads, with its files in the session's reach; null when it can't be read any more. */
  instructions(args: string, sessionId: string): Promise<string | null>;
}

export interface CommandText {
  /** What the person's `/name args` stands for; null when it can't be read any more. */
  text(args: string): Promise<string | null>;
}

export interface AgentText {
  /** The agent's own system prompt, if its file still has one. */
  prompt(): Promise<string | undefined>;
}

/** What people defined for agents, as it stands now. */
export async function findExtensions(around: Surroundings): Promise<Extensions> {
  const { folder, home } = around;
  const [skills, commands, agents] = await Promise.all([
    discoverSkills(sourcesOf(around, "skills"), around.warn),
    discoverCommands(sourcesOf(around, "commands")),
    discoverAgents(sourcesOf(around, "agents"), around.warn),
  ]);
  const read = ({ path, location }: FoundIn & { readonly path: string }) =>
    fsOf(around, location).read(path);
  return {
    home,
    skills: skills.map((skill) => ({
      ...skill,
      instructions: async (args, sessionId) => {
        const text = await read(skill);
        if (text === null) return null;
        await reach(around, skill);
        return renderSkill(skill, text, args, folder?.root ?? "", sessionId);
      },
    })),
    commands: commands.map((command) => ({
      ...command,
      text: async (args) => {
        const text = await read(command);
        return text === null ? null : renderCommand(text, args, command.pluginRoot);
      },
    })),
    agents: agents.map((agent) => ({
      ...agent,
      prompt: async () => skillBody((await read(agent)) ?? "") || undefined,
    })),
  };
}

/** The first source that has a name wins. */
function sourcesOf(
  { folder, home, plugins, configDir, claudeCode }: Surroundings,
  kind: ExtensionKind,
): ExtensionSource[] {
  const sources: ExtensionSource[] = [];
  if (folder?.trusted) {
    const place = { folder: folder.root, sep: folder.pathSep, claudeCode };
    const roots = projectRoots(place, kind);
    sources.push({ fs: workspaceFs(folder), location: "workspace", scope: "project", roots });
  }
  sources.push({
    fs: hostFs,
    location: "host",
    scope: "global",
    roots: [join(configDir, kind)],
  });
  if (home) {
    const { fs, location } = home;
    sources.push({ fs, location, scope: "global", roots: home.roots(kind, claudeCode) });
  }
  sources.push(...pluginSources(plugins.own, kind, hostFs));
  if (home) sources.push(...pluginSources(plugins.home, kind, home.fs, home.location));
  return sources;
}

function fsOf({ folder, home }: Surroundings, location: FoundIn["location"]): ExtensionFs {
  if (location === "workspace" && folder) return workspaceFs(folder);
  return location === "home" && home ? home.fs : hostFs;
}

/** Lets the session's file tools use what lies beside the skill's instructions. */
async function reach(
  { folder, home }: Surroundings,
  { dir, location }: SkillDefinition,
): Promise<void> {
  if (!folder || !home?.sameMachine || location !== home.location) return;
  // The instructions are of use without it.
  await folder.runner.call("sys.addRoot", { path: dir }).catch(() => {});
}
