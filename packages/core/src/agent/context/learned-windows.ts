import type { ContextUsage } from "@velmora/protocol/domain";
import type { ModelInfo } from "@velmora/protocol/models";

/** The share of a request by which it may be longer than estimated. */
const FIRST_MARGIN = 0.1;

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
    return Math.floor(limit - used * (1 + this.#marginOf(model)));
  }

  /** Answers what the server said; without its numbers, the next request only gets more room. */
  overflowed(model: Model, refusal: string, estimated: number): NamedSizes {
    const named = namedSizes(refusal);
    const { window, input } = named;
    const margin = this.#marginOf(model);
    const seen = input === undefined ? 2 * margin + FIRST_MARGIN : input / estimated - 1 + 0.02;
    this.#margins.set(keyOf(model), Math.max(margin, seen));
    if (window !== undefined) this.#lengths.set(keyOf(model), window);
    return named;
  }

  #marginOf(model: Model): number {
    return this.#margins.get(keyOf(model)) ?? FIRST_MARGIN;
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
  return { window: first(WINDOWS), input: first(INPUTS) };
}
