import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { MAX_TEXT_BYTES } from "../../fs/read-text-file.ts";
import { parseJson } from "../../loose-values.ts";
import { messageOf } from "../../message-of.ts";
import type { PermissionRules } from "../../permissions/permission-decision.ts";
import { isRunnerError } from "../runner-failure.ts";
import { unlessMissing } from "../unless-missing.ts";
import type { Workspace } from "../workspace.ts";
import { WorkspaceError } from "../workspace-error.ts";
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
  /** By folder, what each file said when it was last read. */
  readonly #texts = new WeakMap<Workspace, Map<string, string | null>>();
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
    const settings = Promise.all(files.map((name) => this.#text(workspace, name))).then((texts) =>
      settingsFrom(...texts),
    );
    const read = { at: this.#now(), claudeCode, settings };
    this.#reads.set(workspace, read);
    settings.catch(() => {
      if (this.#reads.get(workspace) === read) this.#reads.delete(workspace);
    });
    return settings;
  }

  /**
   * What a file says, or last said when nobody can tell now: its limits hold while the connection to
   * the folder is lost, and while the file is damaged.
   */
  async #text(workspace: Workspace, name: string): Promise<string | null> {
    const { runner, root, pathSep } = workspace;
    const known = this.#texts.get(workspace) ?? new Map<string, string | null>();
    this.#texts.set(workspace, known);
    try {
      const request = { path: root + pathSep + name, maxBytes: MAX_TEXT_BYTES };
      const file = await unlessMissing(runner.call("fs.read", request));
      const text = file?.content ?? null;
      if (!text?.trim() || parseJson(text) !== undefined) known.set(name, text);
    } catch (error) {
      if (!known.has(name) && !isAnswer(error)) {
        const reason = `The rules of ${root} can’t be read now: ${messageOf(error)}`;
        throw new WorkspaceError(reason, { cause: error });
      }
    }
    return known.get(name) ?? null;
  }
}

/** The folder's machine itself says that there is nothing to read. */
const isAnswer = (error: unknown) =>
  isRunnerError(error, RunnerErrorCode.IO) ||
  isRunnerError(error, RunnerErrorCode.PathOutsideWorkspace);
