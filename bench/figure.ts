/** One figure that `npm run bench` prints as a JSON line, so that it can be followed over time. */
export interface Figure {
  readonly name: string;
  readonly unit: string;
  /** What the ratio should reach (`better: "higher"`) or stay under (`"lower"`). */
  readonly aim?: number;
  readonly better: "higher" | "lower";
  /** Measures the value, and its ratio to the bare operation in the same run. */
  measure(): Promise<{ readonly value: number; readonly ratio?: number }>;
}
