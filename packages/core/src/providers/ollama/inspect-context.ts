/** What a model's GGUF metadata tells about the memory that its context takes. */

import { isRecord, str } from "../../loose-values.ts";
import { type ContextMetadata, KV_BYTES } from "../known-models/context-estimator.ts";
import { asCount, asCountOrZero, asFlag, perLayer } from "./gguf-values.ts";

export interface ContextInspection {
  /** Absent for an architecture whose memory can't be told. */
  readonly metadata?: ContextMetadata | undefined;
  /**
   * Kept even when `metadata` is undefined, so that a caller can name the architecture that
   * couldn't be sized.
   */
  readonly architecture?: string | undefined;
  /** The answer left out lists that only the server's verbose answer holds. */
  readonly needsVerbose?: true;
}

/** Reads a field that each architecture keeps under its own name. */
type ReadField = (name: string) => unknown;

/** Of one recurrent-state element. */
const STATE_BYTES = 4;

/** More than any model has: each block is looked at, and the number comes from outside. */
const MOST_BLOCKS = 10_000;

/**
 * Without an architecture no field name can be formed, so the result is empty. Otherwise the
 * fields are read through `field`, which adds the prefix, and go either to the reader for hybrids
 * or to the one that looks at each layer.
 */
export function inspectContext(modelInfo: unknown): ContextInspection {
  const info = isRecord(modelInfo) ? modelInfo : {};
  const architecture = str(info["general.architecture"]);
  if (!architecture) return {};
  const field: ReadField = (name) => info[`${architecture}.${name}`];
  // Returns before the test for left-out lists, so these two never ask for the verbose answer: a
  // null `attention.recurrent_layers` falls back on the interval.
  if (architecture === "qwen35" || architecture === "qwen35moe") {
    return { architecture, metadata: qwenMetadata(field) };
  }
  // Null marks a list that was left out, undefined a field that the model doesn't have, so the
  // comparison must be strict. Feed-forward lengths matter only beside `ssm.inner_size`, where
  // `recurrentBytes` uses them to tell which layers keep a state.
  const leftOut =
    field("attention.head_count_kv") === null ||
    field("attention.sliding_window_pattern") === null ||
    (field("feed_forward_length") === null && field("ssm.inner_size") !== undefined);
  if (leftOut) return { architecture, needsVerbose: true };
  return { architecture, metadata: layeredMetadata(field) };
}

/** Models that mix layers with full attention and recurrent ones, whose state is small. */
function qwenMetadata(field: ReadField): ContextMetadata | undefined {
  const trainedContext = asCount(field("context_length"));
  const layers = fullAttentionLayers(field);
  const kvHeads = asCount(field("attention.head_count_kv"));
  const lengths = headLengths(field);
  if (!trainedContext || !layers || !kvHeads || !lengths) return undefined;
  // An unknown number of heads sets no limit, as `kvHeads` is then compared with itself.
  if (kvHeads > (asCount(field("attention.head_count")) ?? kvHeads)) return undefined;
  return { trainedContext, layers, kvHeads, ...lengths };
}

function fullAttentionLayers(field: ReadField): number | undefined {
  const blocks = asCount(field("block_count"));
  if (!blocks) return undefined;
  const recurrent = field("attention.recurrent_layers");
  if (Array.isArray(recurrent)) {
    // A list of the wrong length or with anything but booleans makes the count unknown; the
    // interval isn't tried then.
    return perLayer(recurrent, blocks, asFlag)?.filter((isRecurrent) => !isRecurrent).length;
  }
  const interval = asCount(field("full_attention_interval"));
  // Rounds down: 50 blocks at an interval of 4 give 12. An interval above the number of blocks
  // gives 0, which `qwenMetadata` turns down.
  return interval && Math.floor(blocks / interval);
}

function layeredMetadata(field: ReadField): ContextMetadata | undefined {
  const trainedContext = asCount(field("context_length"));
  const blocks = asCount(field("block_count"));
  // Has to come before the calls below, which build or walk arrays with an entry for each block.
  if (!trainedContext || !blocks || blocks > MOST_BLOCKS) return undefined;
  const heads = kvHeadsOfLayers(field, blocks);
  const lengths = headLengths(field);
  const sliding = slidingLayers(field, blocks);
  if (!heads || !lengths || !sliding) return undefined;

  const { keyLength, valueLength } = lengths;
  const windowLength =
    (asCount(field("attention.key_length_swa")) ?? keyLength) +
    (asCount(field("attention.value_length_swa")) ?? valueLength);
  // `full` holds the layers that cache the whole context. Layers with 0 heads have no attention
  // and are left to `recurrentBytes`; those with a window are summed separately.
  const full = heads.filter((count, layer) => count > 0 && !sliding[layer]);
  const [kvHeads] = full;
  if (!kvHeads) return undefined;
  const fullBytes = sum(full) * (keyLength + valueLength) * KV_BYTES;
  // Comparing totals is enough: [8, 4, 12] passes as uniform, because 3 * 8 is the same 24 heads.
  // Only where the totals differ is `kvBytesPerToken` given as well.
  const isUniform = sum(full) === full.length * kvHeads;
  const windowBytes = sum(heads.filter((_, layer) => sliding[layer])) * windowLength * KV_BYTES;
  const windowSize = asCount(field("attention.sliding_window"));
  const stateBytes = recurrentBytes(field, heads);
  return {
    trainedContext,
    layers: full.length,
    kvHeads,
    keyLength,
    valueLength,
    ...(!isUniform && { kvBytesPerToken: fullBytes }),
    ...(windowSize &&
      windowBytes > 0 && { window: { size: windowSize, kvBytesPerToken: windowBytes } }),
    ...(stateBytes > 0 && { stateBytes }),
  };
}

/**
 * One positive number holds for all layers. A list needs an entry for each, where 0 means no
 * attention; a plain 0 is neither and gives undefined. A count above the model's heads makes the
 * whole result unknown.
 */
function kvHeadsOfLayers(field: ReadField, blocks: number): number[] | undefined {
  const given = field("attention.head_count_kv");
  const one = asCount(given);
  const heads = one ? new Array<number>(blocks).fill(one) : perLayer(given, blocks, asCountOrZero);
  const most = asCount(field("attention.head_count")) ?? Number.POSITIVE_INFINITY;
  return heads?.every((count) => count <= most) ? heads : undefined;
}

function headLengths(
  field: ReadField,
): Pick<ContextMetadata, "keyLength" | "valueLength"> | undefined {
  const embedding = asCount(field("embedding_length"));
  const heads = asCount(field("attention.head_count"));
  // `asCount` turns down fractions: 1024 / 8 gives 128, but 1025 / 8 leaves the length unknown
  // unless the metadata states it.
  const headLength = embedding && heads && asCount(embedding / heads);
  const keyLength = asCount(field("attention.key_length")) ?? headLength;
  const valueLength = asCount(field("attention.value_length")) ?? headLength;
  return keyLength && valueLength ? { keyLength, valueLength } : undefined;
}

/** Which layers keep only a window of the context in their cache. */
function slidingLayers(field: ReadField, blocks: number): boolean[] | undefined {
  const pattern = field("attention.sliding_window_pattern");
  // Without both a size and a pattern every layer counts as full. An unreadable pattern gives
  // undefined instead, so the model isn't sized by a wrong split.
  if (asCount(field("attention.sliding_window")) && Array.isArray(pattern)) {
    return perLayer(pattern, blocks, asFlag);
  }
  return new Array<boolean>(blocks).fill(false);
}

/** The state of the layers without attention, which is the same for every context. */
function recurrentBytes(field: ReadField, kvHeads: readonly number[]): number {
  const state = asCount(field("ssm.state_size"));
  const inner = asCount(field("ssm.inner_size"));
  const kernel = asCount(field("ssm.conv_kernel"));
  // Keeps the layers' indices rather than their number, because the feed-forward lengths are
  // looked up by layer below.
  const attentionless = kvHeads.flatMap((count, layer) => (count === 0 ? [layer] : []));
  if (state && inner && kernel) {
    const groups = asCount(field("ssm.group_count")) ?? 1;
    // With a state of 16, an inner size of 2048, a kernel of 4 and one group: 32768 + 3 * 2080 =
    // 39008 elements, so 156032 bytes for each layer.
    const elements = state * inner + (kernel - 1) * (inner + 2 * groups * state);
    // In such models a layer with a feed-forward part is nothing else.
    const forward = perLayer(field("feed_forward_length"), kvHeads.length, asCountOrZero);
    const layers = attentionless.filter((layer) => !forward?.[layer]);
    return layers.length * elements * STATE_BYTES;
  }
  const cache = asCount(field("shortconv.l_cache"));
  const embedding = asCount(field("embedding_length"));
  if (!cache || !embedding) return 0;
  // A cache of 3 and an embedding of 1024 take 2 * 1024 * 4 = 8192 bytes for each layer.
  return attentionless.length * (cache - 1) * embedding * STATE_BYTES;
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
