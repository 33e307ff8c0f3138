/** What a session's model may be told about how much of its provider the person has used. */
export interface UsageReport {
  readonly provider: string;
  readonly plan?: string | undefined;
  /** Of a subscription; empty when it hasn't reported any yet. */
  readonly windows?: readonly UsageWindow[] | undefined;
  readonly cost?: UsageCost | undefined;
  /** Sentences to pass on as they are. */
  readonly notes?: readonly string[] | undefined;
}

export interface UsageWindow {
  readonly name?: string;
  /** How long the window is. */
  readonly minutes: number | null;
  readonly usedPercent: number;
  readonly resetsAt: number | null;
}

/** In US dollars. */
export interface UsageCost {
  /** Null when none of the session's requests had a price. */
  readonly session: number | null;
  readonly today: number;
  /** Of the last seven days. */
  readonly week: number;
  /** Whether any request of the week had no price. */
  readonly unpriced: boolean;
}
