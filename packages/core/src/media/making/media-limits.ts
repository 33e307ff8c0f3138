import { ADMIN_CAN_CHANGE, STOP_AND_TELL } from "@velmora/protocol/tool-texts";
import type { Database } from "../../store/database.ts";
import { ImageCallError } from "./image-call-error.ts";

export interface MediaLimitsDeps {
  readonly database: Database;
  /** When the person wrote what the session's current turn answers. */
  readonly turnStart: (sessionId: string) => Promise<number>;
  readonly now: () => number;
}

export interface LimitedUse {
  readonly sessionId: string;
  /** Nobody has no limits per day. */
  readonly userId: string | null;
  readonly count: number;
}

/** What an admin allows. */
export interface MediaAllowance {
  readonly perTurn: number;
  readonly perDay?: number | undefined;
  readonly spendPerDayUsd?: number | undefined;
}

export interface Reservation {
  /** So many were really made: the others count no longer. Without this call, none was. */
  made(count: number): void;
  /** The call is over, and usage shows what it made. */
  end(): void;
}

/** What the table of usage calls each kind of media, and what people do. */
const KINDS = {
  image: { column: "images", one: "image", many: "images", spentOn: "images" },
  video: { column: "videos", one: "video", many: "videos", spentOn: "videos" },
  sound: { column: "audios", one: "sound", many: "sounds", spentOn: "sound" },
} as const;

/**
 * How much of one kind is made in a turn and by a person in a day. Calls run side by side, so each
 * one counts from the moment when it is allowed.
 */
export class MediaLimits {
  readonly #kind: (typeof KINDS)[keyof typeof KINDS];
  readonly #deps: MediaLimitsDeps;
  /** By session. */
  readonly #turns = new Map<string, { readonly since: number; count: number }>();
  /** By person, what usage doesn't show yet. */
  readonly #underWay = new Map<string, number>();

  constructor(kind: keyof typeof KINDS, deps: MediaLimitsDeps) {
    this.#kind = KINDS[kind];
    this.#deps = deps;
  }

  /** Fails with an `ImageCallError` when it would be too much. */
  async reserve(use: LimitedUse, allowance: MediaAllowance): Promise<Reservation> {
    const { sessionId, userId, count } = use;
    const since = await this.#deps.turnStart(sessionId);
    // Nothing may be awaited from here on, or two calls could take the same last place.
    const known = this.#turns.get(sessionId);
    const turn = known?.since === since ? known : { since, count: 0 };
    this.#checkTurn(turn.count + count, allowance.perTurn);
    if (userId !== null) this.#checkDay(userId, count, allowance);
    turn.count += count;
    this.#turns.set(sessionId, turn);
    this.#addUnderWay(userId, count);

    let kept = 0;
    return {
      made: (made) => {
        kept = made;
      },
      end: () => {
        turn.count -= count - kept;
        this.#addUnderWay(userId, -count);
      },
    };
  }

  #checkTurn(count: number, limit: number): void {
    if (count <= limit) return;
    const { one, many } = this.#kind;
    throw new ImageCallError(
      `That's the limit of ${limit} ${limit === 1 ? one : many} in one turn.${STOP_AND_TELL}`,
    );
  }

  #checkDay(userId: string, count: number, { perDay, spendPerDayUsd }: MediaAllowance): void {
    if (perDay === undefined && spendPerDayUsd === undefined) return;
    const today = this.#today(userId);
    const made = today.made + (this.#underWay.get(userId) ?? 0);
    if (perDay !== undefined && made + count > perDay)
      throw this.#dayError(`${perDay} ${this.#kind.many}`);
    if (spendPerDayUsd !== undefined && today.spent >= spendPerDayUsd) {
      throw this.#dayError(`$${spendPerDayUsd} of ${this.#kind.spentOn}`);
    }
  }

  #dayError(limit: string): ImageCallError {
    return new ImageCallError(
      `This account has reached its limit of ${limit} a day.${ADMIN_CAN_CHANGE}`,
    );
  }

  #today(userId: string): { readonly made: number; readonly spent: number } {
    const { column } = this.#kind;
    const midnight = new Date(this.#deps.now()).setUTCHours(0, 0, 0, 0);
    const today = this.#deps.database.get<{ made: number; spent: number }>(
      `SELECT coalesce(sum(${column}), 0) AS made, coalesce(sum(cost_usd), 0) AS spent
        FROM usage_events WHERE user_id = ? AND ts >= ? AND ${column} > 0`,
      userId,
      midnight,
    );
    return today ?? { made: 0, spent: 0 };
  }

  #addUnderWay(userId: string | null, count: number): void {
    if (userId === null) return;
    const underWay = (this.#underWay.get(userId) ?? 0) + count;
    if (underWay > 0) this.#underWay.set(userId, underWay);
    else this.#underWay.delete(userId);
  }
}
