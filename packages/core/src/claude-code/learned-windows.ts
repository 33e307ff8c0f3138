/*
 * Keeps the context window and output limit of each model id in one map, backed by a JSON file.
 * The first call of all or learn starts the read and later calls share its map. learn changes that
 * map in place and then writes all of it, so all shows new values even when the write fails.
 */
import { readFile, writeFile } from "node:fs/promises";
import { num, parseJson, rec } from "../loose-values.ts";

export interface ModelWindow {
  readonly contextWindow: number;
  readonly maxOutput: number;
}

/** How much each model takes, which the program only tells after it has used one. */
export class LearnedWindows {
  readonly #path: string;
  #windows: Promise<Map<string, ModelWindow>> | undefined;

  constructor(path: string) {
    this.#path = path;
  }

  all(): Promise<ReadonlyMap<string, ModelWindow>> {
    return this.#load();
  }

  async learn(modelUsage: unknown): Promise<void> {
    const windows = await this.#load();
    let changed = false;
    for (const [id, usage] of Object.entries(rec(modelUsage))) {
      const window = windowOf(rec(usage).contextWindow, rec(usage).maxOutputTokens);
      const known = windows.get(id);
      if (!window) continue;
      if (known?.contextWindow === window.contextWindow && known.maxOutput === window.maxOutput) {
        continue;
      }
      windows.set(id, window);
      changed = true;
    }
    if (!changed) return;
    const text = JSON.stringify(Object.fromEntries(windows), null, 2);
    // Without the file they are learned again after the next start.
    await writeFile(this.#path, text).catch(() => {});
  }

  #load(): Promise<Map<string, ModelWindow>> {
    // The promise is kept, not the finished map, so calls that overlap during the read still get
    // the same map. A file that can't be read counts as empty.
    this.#windows ??= readFile(this.#path, "utf8").then(readWindows, () => new Map());
    return this.#windows;
  }
}

function readWindows(text: string): Map<string, ModelWindow> {
  return new Map(
    Object.entries(rec(parseJson(text))).flatMap(([id, entry]) => {
      const window = windowOf(rec(entry).contextWindow, rec(entry).maxOutput);
      return window ? [[id, window] as const] : [];
    }),
  );
}

function windowOf(contextWindow: unknown, maxOutput: unknown): ModelWindow | undefined {
  const [context, output] = [num(contextWindow), num(maxOutput)];
  // Both numbers must be there and not zero: 200000 with an output of 0 gives undefined, so learn
  // skips such an entry and readWindows drops it.
  return context && output ? { contextWindow: context, maxOutput: output } : undefined;
}
