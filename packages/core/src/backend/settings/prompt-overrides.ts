/*
 * Holds the prompt overrides of one folder in memory and reads them all anew when the folder
 * changes. `current` is empty until a `load` has finished.
 */
import type { NodeWorkspaceFs } from "../../fs/local-files.ts";
import { loadTemplateOverrides, type TemplateOverrides } from "../../prompts/template.ts";
import type { Logger } from "../backend-platform.ts";

/** The administrator's prompt texts, as the files of their folder say now. */
export class PromptOverrides {
  readonly #files: NodeWorkspaceFs;
  readonly #folder: string;
  readonly #logger: Logger;
  #current: TemplateOverrides = new Map();
  /**
   * Does nothing until `watch` has run, so `unwatch` can be called at any time.
   */
  #unwatch = () => {};

  constructor(files: NodeWorkspaceFs, folder: string, logger: Logger) {
    this.#files = files;
    this.#folder = folder;
    this.#logger = logger;
  }

  get current(): TemplateOverrides {
    return this.#current;
  }

  async load(): Promise<void> {
    // Assigned only after loading succeeded, so a failed reload leaves the earlier texts in force.
    this.#current = await loadTemplateOverrides(this.#files, this.#folder);
  }

  watch(): void {
    this.#unwatch = this.#files.watch([this.#folder], () => {
      this.load().catch((error) => this.#logger.error("loading prompt overrides failed", error));
    });
  }

  unwatch(): void {
    this.#unwatch();
  }
}
