/** How much context a local model can have in the memory that an admin grants its server. */
import type { ContextEstimate } from "@velmora/protocol/models";

export type ContextMetadata = ContextEstimate["metadata"];

export interface ContextInputs {
  readonly vramGiB?: number | undefined;
  /** Of the weights. */
  readonly modelBytes?: number | undefined;
  /** The part of the weights that stays in system memory. */
  readonly hostBytes?: number | undefined;
  readonly metadata?: ContextMetadata | undefined;
  readonly parallelRequests?: number | undefined;
  readonly modelsAtOnce?: number | undefined;
}

export type ContextResult =
  | { readonly tokens: number }
  | { readonly reason: "budget" | "size" | "metadata" | "invalid" }
  | { readonly reason: "fit"; readonly availableBytes: number };

const GiB = 1024 ** 3;

/** Of one cached key or value element. */
export const KV_BYTES = 2;

/** Cells that a sliding-window cache holds beyond the window, before it is rounded up. */
const BATCH_SLACK = 1024;
const CELL_PAD = 256;

/** A shorter context isn't worth loading a model for. */
const SHORTEST_CONTEXT = 2048;

export function estimateContextResult(inputs: ContextInputs): ContextResult {
  const { vramGiB, modelBytes, hostBytes, metadata } = inputs;
  const { parallelRequests = 1, modelsAtOnce = 1 } = inputs;
  if (!isAmount(vramGiB)) return { reason: "budget" };
  if (!isAmount(modelBytes)) return { reason: "size" };
  if (!metadata) return { reason: "metadata" };
  if (!isCount(parallelRequests) || !isCount(modelsAtOnce)) return { reason: "invalid" };

  const memory = vramGiB * GiB;
  const reserve = Math.max(GiB / 2, memory * 0.05);
  const weights = budgetBytes(modelBytes, hostBytes) * 1.02;
  const fixed = fixedBytes(metadata) * parallelRequests;
  const availableBytes = Math.max(0, (memory - reserve) / modelsAtOnce - weights - fixed);

  const tokens = Math.floor(availableBytes / (bytesPerToken(metadata) * parallelRequests));
  const { trainedContext } = metadata;
  if (tokens < Math.min(SHORTEST_CONTEXT, trainedContext)) return { reason: "fit", availableBytes };
  return { tokens: Math.min(tokens - (tokens % 256), trainedContext) };
}

export function estimateContext(inputs: ContextInputs): number | undefined {
  const result = estimateContextResult(inputs);
  return "tokens" in result ? result.tokens : undefined;
}

/** The bytes of the weights that count against the budget. */
export function budgetBytes(modelBytes: number, hostBytes?: number): number {
  return isAmount(hostBytes) && hostBytes < modelBytes ? modelBytes - hostBytes : modelBytes;
}

/** What one request takes however long it is. */
function fixedBytes({ window, stateBytes = 0 }: ContextMetadata): number {
  if (!window) return stateBytes;
  const cells = Math.ceil((window.size + BATCH_SLACK) / CELL_PAD) * CELL_PAD;
  return window.kvBytesPerToken * cells + stateBytes;
}

function bytesPerToken(metadata: ContextMetadata): number {
  const { layers, kvHeads, keyLength, valueLength } = metadata;
  return metadata.kvBytesPerToken ?? layers * kvHeads * (keyLength + valueLength) * KV_BYTES;
}

function isAmount(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0;
}

function isCount(value: number): boolean {
  return Number.isInteger(value) && value >= 1;
}
