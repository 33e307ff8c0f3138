import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DAY_MS } from "../durations.ts";
import { conversationIds } from "../privacy/conversations.ts";
import { collectUnusedBlobs } from "../privacy/unused-blobs.ts";
import type { Services } from "./services.ts";
import { removeConversations } from "./sessions/remove-conversations.ts";

/** The start has better things to do. */
const AFTER_START_MS = 5 * 60_000;

/**
 * Deletes once a day what people and admins wanted kept only for a while. The last time is
 * remembered, since many computers are never on for a whole day.
 */
export class DailyCleanup {
  readonly #services: Services;
  readonly #lastRunFile: string;
  #timer: NodeJS.Timeout | undefined;

  constructor(services: Services) {
    this.#services = services;
    this.#lastRunFile = join(services.platform.dataDir, "last-cleanup");
  }

  start(): void {
    void this.#pruneAudit();
    const due = this.#lastRun() + DAY_MS;
    this.#schedule(Math.min(Math.max(due - Date.now(), AFTER_START_MS), DAY_MS));
  }

  dispose(): void {
    clearTimeout(this.#timer);
  }

  async run(): Promise<void> {
    const { settings, checkpoints, accounts, prefs, database, blobs } = this.#services;
    await this.#pruneAudit();
    await this.#step("pruning checkpoints", () =>
      checkpoints.prune(settings.effective.checkpoints.retentionDays),
    );
    for (const { id } of accounts.list()) {
      await this.#step(`removing old conversations of ${id}`, async () => {
        const days = prefs.get(id).privacy.historyRetentionDays;
        if (days === null) return;
        await removeConversations(this.#services, id, conversationIds(database, id, days));
      });
    }
    await this.#step("removing unused files", () => collectUnusedBlobs(database, blobs));
  }

  #pruneAudit(): Promise<void> {
    const { audit, settings } = this.#services;
    return this.#step("pruning the activity log", () =>
      audit.prune(settings.effective.audit.retentionDays),
    );
  }

  /** What fails for one must not keep the others' from being done. */
  async #step(name: string, work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.#services.platform.logger.error(`${name} failed`, error);
    }
  }

  #schedule(delay: number): void {
    this.#timer = setTimeout(() => {
      this.#schedule(DAY_MS);
      this.#runAndRemember().catch((error) =>
        this.#services.platform.logger.error("daily cleanup failed", error),
      );
    }, delay).unref();
  }

  async #runAndRemember(): Promise<void> {
    await this.run();
    writeFileSync(this.#lastRunFile, String(Date.now()));
  }

  /** 0 when it never ran, or nobody can tell any more. */
  #lastRun(): number {
    try {
      return Number(readFileSync(this.#lastRunFile, "utf8")) || 0;
    } catch {
      return 0;
    }
  }
}
