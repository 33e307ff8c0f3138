/*
 * Installs, lists and removes skills and plugins, keeping one record file for each kind in the
 * config folder. Adding and removing run through a queue keyed by kind, so a skill change waits
 * for earlier skill changes but not for plugin changes. Reading the lists and browsing a
 * marketplace bypass the queue. The constructor fixes the two records and the plugin target, while
 * the skill target is put together anew for each change.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { InstallRecord } from "../extensions/installs/install-record.ts";
import {
  installSkills,
  LockedSkill,
  type SkillTarget,
  uninstallSkill,
} from "../extensions/installs/skill-installs.ts";
import type { PluginSwitches } from "../extensions/plugins/claude-code-plugins.ts";
import { browseMarketplace, type OfferedPlugin } from "../extensions/plugins/marketplace.ts";
import {
  installPlugin,
  type PluginTarget,
  RegisteredPlugin,
  uninstallPlugin,
  velmoraPlugins,
} from "../extensions/plugins/plugin-installs.ts";
import type { PluginRecord } from "../extensions/plugins/read-plugin.ts";
import type { Services } from "./services.ts";

type InstallsDeps = Pick<Services, "platform" | "configFiles" | "settings" | "fetch">;

/** The skills and plugins that admins install for everybody. What can't be done fails with an `InstallError`. */
export class Installs {
  readonly #deps: InstallsDeps;
  readonly #lock: SkillTarget["lock"];
  readonly #pluginTarget: PluginTarget;
  /** Each change reads what is installed when it begins, and writes it whole at its end. */
  readonly #changes = new KeyedQueue<"skills" | "plugins">();

  constructor(deps: InstallsDeps) {
    const { platform, configFiles } = deps;
    const { configDir } = platform;
    this.#deps = deps;
    const lockFile = join(configDir, "skills-lock.json");
    this.#lock = new InstallRecord(configFiles, lockFile, "skills", LockedSkill);
    // `pluginRegistry` is a const declared below the class, so an `Installs` can be built only
    // once this module has finished loading.
    const registry = pluginRegistry(configDir);
    this.#pluginTarget = {
      cache: join(configDir, "plugins", "cache"),
      registry: new InstallRecord(configFiles, registry, "plugins", RegisteredPlugin),
    };
  }

  /** By name. */
  skills(): Promise<ReadonlyMap<string, LockedSkill>> {
    return this.#lock.read();
  }

  addSkills(source: string, replace = false): Promise<string[]> {
    // The target is worked out inside the queued function, so it follows the settings as they are
    // when the change gets its turn, not when it was asked for.
    return this.#changes.run("skills", () =>
      installSkills(source, this.#skillTarget(), this.#deps.fetch, replace),
    );
  }

  removeSkill(name: string): Promise<void> {
    return this.#changes.run("skills", () => uninstallSkill(name, this.#skillTarget()));
  }

  plugins(switches: PluginSwitches): Promise<PluginRecord[]> {
    return velmoraPlugins(this.#pluginTarget, switches);
  }

  browse(marketplace: string): Promise<{ name: string; plugins: OfferedPlugin[] }> {
    return browseMarketplace(marketplace, this.#deps.fetch);
  }

  addPlugin(marketplace: string, name: string): Promise<string> {
    return this.#changes.run("plugins", () =>
      installPlugin(marketplace, name, this.#pluginTarget, this.#deps.fetch),
    );
  }

  removePlugin(id: string): Promise<void> {
    return this.#changes.run("plugins", () => uninstallPlugin(id, this.#pluginTarget));
  }

  /** On a desktop other agents find the skills too. */
  #skillTarget(): SkillTarget {
    const { platform, settings } = this.#deps;
    const lock = this.#lock;
    // On the web surface skills stay in the backend's own config folder, and nothing is linked.
    if (platform.surface === "web") return { root: join(platform.configDir, "skills"), lock };
    // Read on each call, so switching the setting counts from the next change on. When it is off,
    // `linkFrom` is left out of the target altogether.
    const { claudeCode } = settings.effective.compat;
    return {
      root: join(homedir(), ".agents", "skills"),
      ...(claudeCode && { linkFrom: join(homedir(), ".claude", "skills") }),
      lock,
    };
  }
}

/** The file that tells which plugins are installed here. */
export const pluginRegistry = (configDir: string) => join(configDir, "plugins", "installed.json");
