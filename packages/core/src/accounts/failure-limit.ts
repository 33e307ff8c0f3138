import type { RecordActivity } from "../audit/audit-draft.ts";
import { tooManyAttempts } from "./account-error.ts";
import type { ClientInfo } from "./client-info.ts";
import { RecentTimes } from "./recent-times.ts";

const MAX_FAILURES = 8;
const FAILURE_WINDOW_MS = 15 * 60_000;

/** Refuses further tries for one key, unseen, after too many that failed. */
export class FailureLimit {
  readonly #failures: RecentTimes;
  readonly #logged: RecentTimes;
  readonly #record: RecordActivity;

  constructor(record: RecordActivity, now: () => number) {
    this.#failures = new RecentTimes(FAILURE_WINDOW_MS, now);
    this.#logged = new RecentTimes(FAILURE_WINDOW_MS, now);
    this.#record = record;
  }

  /** `username` is whose password is tried; null for invite codes. */
  refuseBlocked(key: string, client: ClientInfo, username: string | null): void {
    if (this.#failures.count(key) < MAX_FAILURES) return;
    // A long series costs the log one entry.
    if (this.#logged.count(key) === 0) {
      this.#logged.add(key);
      const what = username === null ? "Invite codes" : `Sign-in as ${username}`;
      this.#record(
        { actorId: null, actor: username, ip: client.ip || null },
        {
          kind: "signin.blocked",
          target: username,
          summary: `${what} blocked after repeated failures`,
          detail: { limit: MAX_FAILURES },
        },
      );
    }
    throw tooManyAttempts();
  }

  failed(key: string): void {
    this.#failures.add(key);
  }

  succeeded(key: string): void {
    this.#failures.clear(key);
  }
}
