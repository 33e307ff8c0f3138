import {
  type EffectiveLimits,
  effectiveLimits,
  formatLimitAmount,
  LIMIT_INFO,
  LIMIT_REACHED,
  type LimitKey,
  type LimitStatusRow,
  type LimitsSettings,
  type LimitsStatus,
  type LimitWarning,
  limitPhrase,
  type UserLimits,
} from "@velmora/protocol/limits";
import type { MessageError } from "@velmora/protocol/messages";
import type { Database } from "../store/database.ts";
import { describeReset } from "./describe-reset.ts";
import { limitRows } from "./limit-rows.ts";
import { dayStart, type FinishedRequest, UsageCounter } from "./usage-counter.ts";

export interface UsageLimitsDeps {
  readonly database: Database;
  /** The system settings in force. */
  readonly settings: () => { readonly limits: LimitsSettings };
  /** The person's own limits, if an admin set any. */
  readonly person: (userId: string) => UserLimits | null | Promise<UserLimits | null>;
  /** The names of those who can raise a limit. */
  readonly admins?: () => readonly string[] | Promise<readonly string[]>;
  readonly now?: () => number;
}

/** The limit that refuses a request. */
export type LimitHit = Pick<LimitStatusRow, "key" | "used" | "max" | "resetsAt">;

export type LimitAdmission =
  /** Leave to make one request, given back when it has ended. */
  { readonly release: () => void } | { readonly hit: LimitHit; readonly error: MessageError };

/** Someone without an account has no limits. */
type UserId = string | null | undefined;

/**
 * Holds what people use of text models against their limits. A person's totals stay in memory, so a
 * finished request has to be recorded here before its usage row is stored: the row would count twice
 * if the totals were first read after it.
 */
export class UsageLimits {
  readonly #deps: UsageLimitsDeps;
  readonly #now: () => number;
  readonly #counters = new Map<string, UsageCounter>();
  /** For each person and limit the period in which they were warned; 0 for one that moves along. */
  readonly #warned = new Map<string, number>();

  constructor(deps: UsageLimitsDeps) {
    this.#deps = deps;
    this.#now = deps.now ?? Date.now;
  }

  /** Takes a place for a request in the same step in which it finds one free. */
  async admit(userId: UserId): Promise<LimitAdmission> {
    if (!userId) return { release: () => {} };
    const limits = await this.#limitsOf(userId);
    const counter = this.#counterOf(userId);
    const hit = this.#hitOf(counter, limits);
    if (hit) return { hit, error: await this.#errorOf(hit) };

    counter.underWay += 1;
    let released = false;
    return {
      release: () => {
        if (!released) counter.underWay -= 1;
        released = true;
      },
    };
  }

  /** For requests that the person didn't ask for: they take no place from those that were. */
  async check(userId: UserId): Promise<MessageError | null> {
    if (!userId) return null;
    const limits = await this.#limitsOf(userId);
    const hit = this.#hitOf(this.#counterOf(userId), limits);
    return hit ? this.#errorOf(hit) : null;
  }

  /** Tells once that most of a limit is used up. At the limit itself, the refusal tells it. */
  async warnings(userId: UserId): Promise<LimitWarning[]> {
    if (!userId) return [];
    const limits = await this.#limitsOf(userId);
    const now = this.#now();
    return this.#rowsOf(this.#counterOf(userId), limits).flatMap((row) => {
      const { key, used, max, resetsAt } = row;
      const warning = `${userId} ${key}`;
      if (!row.near) this.#warned.delete(warning);
      const period = LIMIT_INFO[key].period === "day" ? dayStart(now) : 0;
      if (!row.near || row.reached || this.#warned.get(warning) === period) return [];
      this.#warned.set(warning, period);
      return [{ key, used, max, resetsAt, message: warningMessage(row, now) }];
    });
  }

  record(userId: UserId, request: FinishedRequest): void {
    if (userId) this.#counterOf(userId).add(request, this.#now());
  }

  async status(userId: string): Promise<LimitsStatus> {
    const limits = await this.#limitsOf(userId);
    const counter = this.#counterOf(userId);
    const days = counter.days(this.#now());
    return {
      exempt: limits.exempt,
      rows: this.#rowsOf(counter, limits),
      unpriced: days.reduce((sum, { unpriced }) => sum + unpriced, 0),
    };
  }

  #counterOf(userId: string): UsageCounter {
    const known = this.#counters.get(userId);
    if (known) return known;
    const counter = new UsageCounter(this.#deps.database, userId, this.#now());
    this.#counters.set(userId, counter);
    return counter;
  }

  async #limitsOf(userId: string): Promise<LimitsInForce> {
    let own: UserLimits | null = null;
    try {
      own = await this.#deps.person(userId);
    } catch {
      // The system's limits hold for somebody whose own can't be read.
    }
    const system = this.#deps.settings().limits;
    return { ...effectiveLimits(system, own), system };
  }

  #rowsOf(counter: UsageCounter, { values, system }: LimitsInForce): LimitStatusRow[] {
    return limitRows(counter, values, system, this.#now());
  }

  /** Of several limits that are reached, the one that lifts last. */
  #hitOf(counter: UsageCounter, limits: LimitsInForce): LimitHit | null {
    const reached = this.#rowsOf(counter, limits).filter((row) => row.reached);
    const liftsAt = (row: LimitStatusRow) => row.resetsAt ?? 0;
    const last = Math.max(...reached.map(liftsAt));
    const row = reached.find((candidate) => liftsAt(candidate) === last);
    return row ? { key: row.key, used: row.used, max: row.max, resetsAt: row.resetsAt } : null;
  }

  async #errorOf(hit: LimitHit): Promise<MessageError> {
    const when = describeReset(hit.resetsAt, this.#now());
    const sentences = [
      `You’ve reached your limit of ${limitText(hit)}.`,
      `It lets requests through again ${when}.`,
      ...(LIMIT_INFO[hit.key].unit === "usd"
        ? ["Only requests to models with a price count toward a cost limit."]
        : []),
      `Ask ${await this.#whoCanRaiseIt()} if you need more before then.`,
    ];
    return { code: LIMIT_REACHED, message: sentences.join(" "), retryable: false };
  }

  async #whoCanRaiseIt(): Promise<string> {
    try {
      const names = (await this.#deps.admins?.()) ?? [];
      return names.length > 0 ? `an admin (${names.slice(0, 3).join(", ")})` : "an admin";
    } catch {
      return "an admin";
    }
  }
}

interface LimitsInForce extends EffectiveLimits {
  /** Those of everybody. */
  readonly system: LimitsSettings;
}

/** "200,000 tokens (tokens per day)" */
const limitText = ({ key, max }: { readonly key: LimitKey; readonly max: number }) =>
  `${formatLimitAmount(key, max)} (${limitPhrase(key)})`;

function warningMessage(row: LimitStatusRow, now: number): string {
  const share = Math.round((row.used / row.max) * 100);
  const message = `You’ve used ${share}% of your limit of ${limitText(row)}.`;
  if (row.resetsAt === null) return message;
  return `${message} It resets ${describeReset(row.resetsAt, now)}.`;
}
