import type { ProviderType } from "@velmora/protocol/models";
import type { ProviderInstance } from "../model-adapter.ts";
import { isLocalServer } from "../model-server.ts";
import { MB } from "./fit-image.ts";

/** What a kind of provider takes of a request's images. Nothing said is no limit. */
export interface ImagePolicy {
  readonly maxSide?: number;
  /** Of each image. */
  readonly maxBytes: number;
  readonly maxCount?: number;
  /** The longest side when a request holds more images than `above`. */
  readonly many?: { readonly above: number; readonly side: number };
  readonly totalBytes?: number;
  /** It gets PNG instead. */
  readonly withoutWebp?: true;
}

const HOSTED: ImagePolicy = {
  maxSide: 8000,
  maxBytes: 5 * MB,
  maxCount: 100,
  many: { above: 20, side: 2000 },
  totalBytes: 24 * MB,
};
const OPENAI: ImagePolicy = { maxBytes: 20 * MB, maxCount: 500, totalBytes: 40 * MB };
const MISTRAL: ImagePolicy = { maxSide: 10_000, maxBytes: 10 * MB, maxCount: 8 };
const LOCAL: ImagePolicy = { maxSide: 4096, maxBytes: 25 * MB };

/** The library behind most servers on people's own computers doesn't know WebP. */
export function imagePolicyOf({ type, baseUrl }: Pick<ProviderInstance, "type" | "baseUrl">) {
  const isPlain = type === "llamacpp" || (type === "openai-compatible" && isLocalServer(baseUrl));
  const policy = IMAGE_POLICIES[type];
  return isPlain ? ({ ...policy, withoutWebp: true } as const) : policy;
}

export const IMAGE_POLICIES: Readonly<Record<ProviderType, ImagePolicy>> = {
  anthropic: HOSTED,
  copilot: HOSTED,
  "claude-code": HOSTED,
  shared: HOSTED,
  "openai-compatible": HOSTED,
  openai: OPENAI,
  chatgpt: OPENAI,
  mistral: MISTRAL,
  "mistral-vibe": MISTRAL,
  ollama: LOCAL,
  llamacpp: LOCAL,
};
