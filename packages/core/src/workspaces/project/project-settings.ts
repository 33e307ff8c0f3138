import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { PermissionRules } from "../../permissions/permission-decision.ts";
import type { Workspace } from "../workspace.ts";
import { addRule, LOCAL } from "./add-rule.ts";
import { type RulesAndHooks, settingsFrom } from "./settings-text.ts";

const VELMORA = [".velmora/settings.json", LOCAL];
const CLAUDE_CODE = [".claude/settings.json", ".claude/settings.local.json"];
const CACHE_MS = 5_000;

interface Read {
  readonly at: number;
  readonly claudeCode: boolean;
  readonly settings: Promise<RulesAndHooks>;
}

/** The settings that a folder brings along. They hold once the person trusts it. */
export class ProjectSettings {
  readonly #now: () => number;
  readonly #reads = new WeakMap<Workspace, Read>();
  readonly #writes = new KeyedQueue<Workspace>();

  constructor(now = Date.now) {
    this.#now = now;
  }

  async rules(workspace: Workspace, claudeCode: boolean): Promise<PermissionRules> {
    return (await this.#settings(workspace, claudeCode)).rules;
  }

  async hooks(workspace: Workspace, claudeCode: boolean): Promise<RulesAndHooks["hooks"]> {
    return (await this.#settings(workspace, claudeCode)).hooks;
  }

  /** Allows it in the folder, for this person's copy alone. */
  rememberRule(workspace: Workspace, rule: string): Promise<void> {
    return this.#writes.run(workspace, () =>
      addRule(workspace, rule, () => this.#reads.delete(workspace)),
    );
  }

  #settings(workspace: Workspace, claudeCode: boolean): Promise<RulesAndHooks> {
    if (!workspace.trusted) return Promise.resolve(settingsFrom());
    const known = this.#reads.get(workspace);
    const isFresh = known && this.#now() - known.at < CACHE_MS;
    if (isFresh && known.claudeCode === claudeCode) return known.settings;
    const files = claudeCode ? [...VELMORA, ...CLAUDE_CODE] : VELMORA;
    const settings = Promise.all(files.map((name) => textOf(workspace, name))).then((texts) =>
      settingsFrom(...texts),
    );
    this.#reads.set(workspace, { at: this.#now(), claudeCode, settings });
    return settings;
  }
}

async function textOf({ runner, root, pathSep }: Workspace, name: string): Promise<string | null> {
  try {
    return (await runner.call("fs.read", { path: root + pathSep + name })).content;
  } catch {
    return null;
  }
}
