import type { LinkProblem } from "@velmora/protocol/connection";

const FAILURES_BEFORE = 2;
const QUIET_MS = 15_000;

export interface ProblemReportsDeps {
  /** Finds out why the server can't be reached. */
  readonly diagnose: () => Promise<LinkProblem>;
  /** Gets each new problem, and null when the last one is over. */
  readonly report: (problem: LinkProblem | null) => void;
  readonly now: () => number;
}

/** Tells once why the windows can't reach the server, and once that they do again. */
export class ProblemReports {
  readonly #deps: ProblemReportsDeps;
  #reported = "";
  #isReached = false;
  #isLooking = false;
  #lastLook = Number.NEGATIVE_INFINITY;

  constructor(deps: ProblemReportsDeps) {
    this.#deps = deps;
  }

  connected(): void {
    this.#isReached = true;
    this.#report(null);
  }

  /** Another attempt failed; `failures` counts those in a row. */
  async failed(failures: number): Promise<void> {
    const { diagnose, now } = this.#deps;
    this.#isReached = false;
    const isSoon = now() - this.#lastLook < QUIET_MS;
    if (failures < FAILURES_BEFORE || this.#isLooking || isSoon) return;
    this.#isLooking = true;
    try {
      const problem = await diagnose();
      // Looking takes seconds, in which a window may have got through.
      if (!this.#isReached) this.#report(problem);
    } finally {
      this.#isLooking = false;
      this.#lastLook = now();
    }
  }

  #report(problem: LinkProblem | null): void {
    const key = problem ? `${problem.code}|${problem.message}` : "";
    if (key === this.#reported) return;
    this.#reported = key;
    this.#deps.report(problem);
  }
}
