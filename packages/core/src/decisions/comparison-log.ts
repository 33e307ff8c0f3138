/*
 * Keeps running counts of how a decision model's verdicts compare with a reviewer's, and stores
 * them as JSON in a state file. Each change makes a new counts object and gives it to #keep, which
 * replaces the one in memory and starts a delayed write unless one is already waiting. load
 * belongs before the first comparison, because it replaces what was counted until then.
 */
import { DecisionComparison } from "@velmora/protocol/decisions";
import { z } from "zod";
import type { ReviewComparison } from "../agent/tool-services.ts";
import type { Clock } from "../clock.ts";
import { cutText } from "../cut-text.ts";
import type { NodeWorkspaceFs } from "../fs/local-files.ts";
import { parseJson } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";

const MISSES_KEPT = 10;
const TIMES_KEPT = 50;
const LONGEST_TEXT = 300;
const SAVE_AFTER_MS = 2_000;

/**
 * A missing or malformed count reads as 0, so it doesn't cost the rest of the file.
 */
const count = z.int().catch(0);

/** As the file holds them. One without the first two isn't ours. */
const Counts = z.object({
  checked: z.int(),
  since: z.number(),
  bothAllowed: count,
  wronglyAllowed: count,
  leftToReviewer: count,
  approved: count,
  misses: DecisionComparison.shape.misses.catch(() => []),
  /** How long the last answers took. */
  times: z.array(z.number()).catch(() => []),
});
type Counts = z.infer<typeof Counts>;

export interface ComparisonLogDeps {
  readonly files: Pick<NodeWorkspaceFs, "read" | "write">;
  readonly stateFile: string;
  readonly clock: Pick<Clock, "now" | "sleep">;
  readonly log: (line: string) => void;
}

/** Counts, across restarts, how decision models judge actions beside Auto mode's reviewer. */
export class ComparisonLog {
  readonly #deps: ComparisonLogDeps;
  #counts: Counts;
  #isSaving = false;

  constructor(deps: ComparisonLogDeps) {
    this.#deps = deps;
    this.#counts = noCounts(deps.clock.now());
  }

  /**
   * A failed read, or content that doesn't fit Counts, leaves the constructor's fresh counts in
   * place.
   */
  async load(): Promise<void> {
    const { files, stateFile } = this.#deps;
    const text = await files.read(stateFile).catch(() => null);
    const kept = Counts.safeParse(parseJson(text ?? ""));
    if (!kept.success) return;
    const { misses, times } = kept.data;
    this.#counts = {
      ...kept.data,
      misses: misses.slice(0, MISSES_KEPT),
      times: times.slice(-TIMES_KEPT),
    };
  }

  get summary(): DecisionComparison {
    const { times, ...counts } = this.#counts;
    const sorted = times.toSorted((one, other) => one - other);
    // The middle of the sorted times, or the upper of the two middle ones: 100, 200, 300 and 400
    // give index 2, so 300. Without times it is null.
    return { ...counts, medianMs: sorted[Math.floor(sorted.length / 2)] ?? null };
  }

  compared(comparison: ReviewComparison): void {
    const { wouldAllow, reviewerAllowed, reviewerVerdict, tool, summary, ms } = comparison;
    const counts = this.#timed(ms);
    counts.checked += 1;
    if (!wouldAllow) counts.leftToReviewer += 1;
    else if (reviewerAllowed) counts.bothAllowed += 1;
    else {
      counts.wronglyAllowed += 1;
      const miss = {
        at: this.#deps.clock.now(),
        tool,
        summary: cutText(summary, LONGEST_TEXT),
        verdict: cutText(reviewerVerdict, LONGEST_TEXT),
      };
      // Misses stand newest first, so the cut drops the oldest. Times stand newest last and are
      // cut from the other end.
      counts.misses = [miss, ...counts.misses].slice(0, MISSES_KEPT);
    }
    this.#keep(counts);
  }

  approvedOne(ms: number): void {
    const counts = this.#timed(ms);
    counts.approved += 1;
    this.#keep(counts);
  }

  reset(): void {
    this.#keep(noCounts(this.#deps.clock.now()));
  }

  #timed(ms: number): Counts {
    return { ...this.#counts, times: [...this.#counts.times, ms].slice(-TIMES_KEPT) };
  }

  #keep(counts: Counts): void {
    this.#counts = counts;
    if (this.#isSaving) return;
    this.#isSaving = true;
    this.#save().catch((error) =>
      this.#deps.log(`Couldn't keep the decision model's comparison: ${messageOf(error)}`),
    );
  }

  /** What is counted in the meantime goes along. */
  async #save(): Promise<void> {
    const { files, stateFile, clock } = this.#deps;
    await clock.sleep(SAVE_AFTER_MS);
    // Cleared before the text is made and written, so a change that comes during the write starts
    // another save instead of staying in memory only.
    this.#isSaving = false;
    await files.write(stateFile, JSON.stringify(this.#counts));
  }
}

function noCounts(since: number): Counts {
  return {
    ...{ checked: 0, bothAllowed: 0, wronglyAllowed: 0, leftToReviewer: 0, approved: 0 },
    ...{ since, misses: [], times: [] },
  };
}
