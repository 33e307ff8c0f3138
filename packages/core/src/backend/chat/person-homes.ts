import { homedir } from "node:os";
import type { HomeView } from "../../extensions/home-view.ts";
import { hostHome } from "../../extensions/host-home.ts";
import { hostReader } from "../../prompts/instruction-files.ts";
import { type RulesAndHooks, settingsFrom } from "../../workspaces/project/settings-text.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { Services } from "../services.ts";

/** People's home folders: what they keep there for agents, and for Claude Code. */
export interface Homes {
  /**
   * The one that counts for work in this folder or, without a folder, for who sits at the device;
   * null when there is none that can be read.
   */
  homeFor(
    userId: string | null,
    folder: Workspace | null,
    deviceId?: string | null,
  ): Promise<HomeView | null>;
  /** What the person set up for Claude Code; nothing, unless that counts here. */
  ownerClaudeSettings(home: HomeView | null): Promise<RulesAndHooks>;
}

export function personHomes(services: Services): Homes {
  const { platform, configFiles, deviceHomes, settings } = services;
  return {
    homeFor: async (userId, folder, deviceId = null) => {
      if (platform.surface === "desktop") {
        const home = homedir();
        return hostHome(home, {
          reader: hostReader(configFiles, [home]),
          sameMachine: folder === null || isOnThisMachine(folder),
        });
      }
      const device = folder ? folder.deviceId : deviceId;
      if (userId === null || device === null) return null;
      return deviceHomes.get(userId, device, folder !== null && folder.host === null);
    },
    ownerClaudeSettings: async (home) =>
      home?.sameMachine && settings.effective.compat.claudeCode
        ? home.claudeSettings()
        : settingsFrom(),
  };
}

export function isOnThisMachine({ deviceId, host }: Workspace): boolean {
  return deviceId === null && host === null;
}
