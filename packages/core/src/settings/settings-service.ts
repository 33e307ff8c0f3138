import { join } from "node:path";
import { APP } from "@velmora/protocol/app";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { Refusal } from "@velmora/protocol/refusal";
import { type SettingsLayer, type SettingsPath, SettingsSchema } from "@velmora/protocol/settings";
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";
import { deepMerge, deleteAt, leafPaths, setAt } from "../json-path.ts";
import { Listeners } from "../listeners.ts";
import {
  contentOf,
  describeIssue,
  readSettings,
  type SettingsContent,
  type SettingsDocument,
  type SettingsFile,
  writeSettings,
} from "./settings-file.ts";

export interface SettingsProject {
  readonly root: string;
  readonly fs: SettingsFile["fs"];
}

/** Why a setting wasn't changed, as a sentence for the person who tried. */
export class SettingsValidationError extends Refusal {
  override readonly name = "SettingsValidationError";

  constructor(message: string) {
    super("invalid_setting", message);
  }
}

interface Layer extends SettingsFile, SettingsContent {
  readonly name: SettingsLayer;
}

interface State {
  readonly effective: SettingsSchema;
  readonly snapshot: SettingsSnapshot;
}

/**
 * The system's settings, put together from the file in the configuration folder and those of a
 * project. A file keeps what its author wrote: only the value that is set changes, and a part that
 * can't be used is left out of the result, not out of the file.
 */
export class SettingsService {
  readonly #global: SettingsFile;
  #project: SettingsProject | undefined;
  #layers: readonly Layer[] = [];
  #state: State | undefined;
  #watches: readonly (() => void)[] = [];
  readonly #changes = new Listeners<SettingsSnapshot>();
  /** Writes and reloads, so that a reload never brings back what the file said before a write. */
  readonly #steps = new KeyedQueue<"settings">();

  constructor(fs: SettingsFile["fs"], configDir: string, project?: SettingsProject) {
    this.#global = { fs, path: join(configDir, "settings.json") };
    this.#project = project;
  }

  /** The settings in force; callers read them again whenever they need one. */
  get effective(): SettingsSchema {
    return this.#loaded().effective;
  }

  snapshot(): SettingsSnapshot {
    return this.#loaded().snapshot;
  }

  /** What one file says, or undefined when there is no such layer now. */
  layerRaw(name: SettingsLayer): SettingsDocument | undefined {
    return this.#layers.find((layer) => layer.name === name)?.raw;
  }

  /** Called with the new state after every write and every reload. */
  onChange(listener: (snapshot: SettingsSnapshot) => void): () => void {
    return this.#changes.add(listener);
  }

  async load(): Promise<void> {
    const files = Object.entries(this.#files()) as [SettingsLayer, SettingsFile][];
    this.#layers = await Promise.all(
      files.map(async ([name, file]) => ({ name, ...file, ...(await readSettings(file)) })),
    );
    this.#recompute();
  }

  async setProject(project: SettingsProject | undefined): Promise<void> {
    this.unwatch();
    this.#project = project;
    await this.load();
    this.watch();
  }

  watch(): void {
    this.unwatch();
    const reload = () => {
      // What can't be read now leaves the settings as they are.
      this.#steps.run("settings", () => this.load()).catch(() => {});
    };
    const byAccess = Map.groupBy(Object.values(this.#files()), ({ fs }) => fs);
    this.#watches = [...byAccess].map(([fs, files]) =>
      fs.watch(
        files.map(({ path }) => path),
        reload,
      ),
    );
  }

  unwatch(): void {
    for (const stop of this.#watches) stop();
    this.#watches = [];
  }

  set(name: SettingsLayer, path: SettingsPath, value: unknown): Promise<void> {
    const [section] = path;
    if (section === undefined || !Object.hasOwn(SettingsSchema.shape, section)) {
      return Promise.reject(new SettingsValidationError(`There are no settings “${section}”.`));
    }
    return this.#change(name, (layer) => {
      const valid = setAt(layer.valid, path, value) as SettingsDocument;
      const checked = SettingsSchema.safeParse(this.#merged({ ...layer, valid }));
      if (!checked.success) {
        const [issue] = checked.error.issues;
        throw new SettingsValidationError(issue ? describeIssue(issue) : "Invalid setting");
      }
      return setAt(layer.raw, path, value);
    });
  }

  reset(name: SettingsLayer, path: SettingsPath): Promise<void> {
    return this.#change(name, (layer) => deleteAt(layer.raw, path));
  }

  #change(name: SettingsLayer, edit: (layer: Layer) => unknown): Promise<void> {
    return this.#steps.run("settings", async () => {
      const known = this.#layers.find((layer) => layer.name === name);
      if (!known) throw new SettingsValidationError(`No ${name} settings layer is active`);
      // Read again: an edit by hand may be so new that no reload has brought it in yet.
      const layer = { ...known, ...(await readSettings(known)) };
      if (layer.unreadable) {
        throw new SettingsValidationError(
          `${layer.path} can't be read (${layer.error}). Fix the file first.`,
        );
      }
      const document = edit(layer) as SettingsDocument;
      await writeSettings(layer, document);
      this.#layers = this.#withLayer({ ...layer, ...contentOf(document) });
      this.#recompute();
    });
  }

  #files(): Partial<Record<SettingsLayer, SettingsFile>> {
    if (!this.#project) return { global: this.#global };
    const { root, fs } = this.#project;
    const folder = join(root, APP.dirName);
    return {
      global: this.#global,
      project: { fs, path: join(folder, "settings.json") },
      local: { fs, path: join(folder, "settings.local.json") },
    };
  }

  #withLayer(changed: Layer): readonly Layer[] {
    return this.#layers.map((layer) => (layer.name === changed.name ? changed : layer));
  }

  /** All layers over one another, with one of them changed. */
  #merged(changed?: Layer): unknown {
    const layers = changed ? this.#withLayer(changed) : this.#layers;
    return layers.reduce<unknown>((merged, { valid }) => deepMerge(merged, valid), {});
  }

  #recompute(): void {
    const effective = SettingsSchema.parse(this.#merged());
    const origins = this.#layers
      .filter(({ name }) => name !== "global")
      .flatMap(({ name, valid }) => leafPaths(valid).map((path) => [path, name] as const));
    const snapshot = {
      effective,
      origins: Object.fromEntries(origins),
      projectRoot: this.#project?.root ?? null,
      errors: this.#layers.flatMap(({ name, error }) =>
        error === null ? [] : { layer: name, message: error },
      ),
    };
    this.#state = { effective, snapshot };
    this.#changes.tell(snapshot);
  }

  #loaded(): State {
    if (!this.#state) throw new Error("SettingsService.load() has not run");
    return this.#state;
  }
}
