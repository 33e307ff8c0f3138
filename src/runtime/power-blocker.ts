/** What stays on: the system alone, or the display with it. */
export type AwakeKind = "system" | "display";

export interface PowerBlocker {
  /** Returns the function that lets go. */
  hold(kind: AwakeKind): () => void;
}
