import type { ContextUsage } from "@velmora/protocol/domain";
import type { ModelInfo } from "@velmora/protocol/models";

/** By which share a request may be longer than estimated, and by how many tokens at most. */
const USUAL_ERROR = 0.1;
const USUAL_MARGIN = 1000;

/** A smaller number in a refusal is no window, but a status or a date. */
const SMALLEST_WINDOW = 1024;

type Model = Pick<ModelInfo, "ref" | "contextLength">;

/** What a server says when a request doesn't fit, in tokens. */
export interface NamedSizes {
  readonly window?: number | undefined;
  readonly input?: number | undefined;
}

/**
 * How much really fits into the windows of models, as refused requests taught. Many servers count
 * what may be written as part of the window, and some have a smaller one than they list.
 */
export class LearnedWindows {
  readonly #lengths = new Map<string, number>();
  readonly #margins = new Map<string, number>();

  lengthOf(model: Model): number {
    return Math.min(model.contextLength, this.#lengths.get(keyOf(model)) ?? model.contextLength);
  }

  /** The tokens that a reply to a measured request may take. */
  replyRoom(model: Model, { limit, used }: Pick<ContextUsage, "limit" | "used">): number {
    return Math.floor(limit - used - this.#marginOf(model, used));
  }

  /** Answers what the server said; without its numbers, the next request only gets more room. */
  overflowed(model: Model, refusal: string, estimated: number): NamedSizes {
    const named = namedSizes(refusal);
    const { window, input } = named;
    const margin = this.#marginOf(model, estimated);
    const seen = input === undefined ? 3 * margin : input * 1.02 - estimated;
    this.#margins.set(keyOf(model), Math.max(margin, seen));
    if (window !== undefined) this.#lengths.set(keyOf(model), window);
    return named;
  }

  /** In tokens: once replies tell what they took, the estimate is better than at first. */
  #marginOf(model: Model, used: number): number {
    return this.#margins.get(keyOf(model)) ?? Math.min(used * USUAL_ERROR, USUAL_MARGIN);
  }
}

/** A window that the settings change is another one. */
const keyOf = ({ ref, contextLength }: Model) => `${ref} ${contextLength}`;

const WINDOWS = [
  /context (?:length|window|size)\D{0,20}(\d{3,})/i,
  /token limit\D{0,5}(\d{3,})/i,
  /<= (\d{3,})/,
  /> (\d{3,})/,
];

const INPUTS = [
  /(\d+) (?:in the messages|of text input|input tokens|`inputs` tokens)/i,
  /context limit: (\d+) \+/i,
  /(?:too long: |request \(|requested: )(\d+)/i,
];

export function namedSizes(refusal: string): NamedSizes {
  const plain = refusal.replace(/(\d),(?=\d{3})/g, "$1");
  const first = (patterns: readonly RegExp[]) => {
    for (const pattern of patterns) {
      const [, count] = pattern.exec(plain) ?? [];
      if (count !== undefined) return Number(count);
    }
    return undefined;
  };
  const window = first(WINDOWS) ?? 0;
  return { window: window >= SMALLEST_WINDOW ? window : undefined, input: first(INPUTS) };
}
