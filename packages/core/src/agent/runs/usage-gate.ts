import type { RunEvent } from "@velmora/protocol/domain";
import type { MessageError } from "@velmora/protocol/messages";
import type { UsageLimitsPort } from "../ports.ts";

export interface UsageGateDeps {
  readonly limits: UsageLimitsPort;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  readonly warn: (message: string, error: unknown) => void;
}

/** What usage limits mean for conversations. */
export class UsageGate {
  readonly #deps: UsageGateDeps;

  constructor(deps: UsageGateDeps) {
    this.#deps = deps;
  }

  /** Why the person can't start a turn. The turn itself is admitted request by request. */
  async limitError(userId: string | null): Promise<MessageError | null> {
    const admission = await this.#deps.limits.admit(userId);
    if (admission.error) return admission.error;
    admission.release();
    return null;
  }

  /** Whether requests may be made that the person didn't ask for. */
  async backgroundAllowed(userId: string | null): Promise<boolean> {
    return (await this.#deps.limits.check(userId)) === null;
  }

  /** Warns in the session of the limit that is nearest, if one has newly come near. */
  warnAboutLimits(sessionId: string, userId: string | null): void {
    if (userId === null) return;
    this.#deps.limits.warnings(userId).then(
      (warnings) => {
        const share = ({ used, max }: (typeof warnings)[number]) => used / max;
        const [warning] = warnings.toSorted((a, b) => share(b) - share(a));
        if (warning) this.#deps.emit(sessionId, { type: "limit_warning", warning });
      },
      (error) => this.#deps.warn("usage limit warning failed", error),
    );
  }
}
